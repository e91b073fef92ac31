export { openPptx, parseSlideFromArchive, reparseDeck } from './reader'
export { commitSaved, savePptx, slideIsDirty } from './writer'
export { DeckError, type Deck, type DeckErrorCode, type OpenedDeck, type PackageArchive, type Slide, type SlideElement } from './model'
