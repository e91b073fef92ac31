export { fontList } from '../../office-graphics/svg'
export { PAPER_STYLE, inSheets, paperOf, sheetMarkup, type Paper, type PaperSlide } from './paper'
export { slidePieces, slideSvg, type SlidePieces } from './slide-svg'
export { inParagraphs } from './text'
