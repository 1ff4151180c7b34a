#pragma once

namespace game {

/// What the player is asked at the first start, each question until it is answered.
namespace Consent {

/// Whether somebody is there to answer: `main` says so. Otherwise the game begins behind the questions.
void SetAsked(bool isAsked);

/// The terms of use and the privacy policy.
void AskForTerms();
bool AreTermsAnswered();

/// Whether the game may note how it is played. It may be asked again at any time.
void AskForNotes();
bool AreNotesAnswered();

}  // namespace Consent
}  // namespace game
