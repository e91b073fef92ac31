export { openPptx, parseSlideFromArchive } from './reader'
export { savePptx } from './writer'
export type { Deck, OpenedDeck, Slide, SlideElement } from './model'
