export { chartSvg } from './charts'
export { fontList } from './markup'
export { PAPER_STYLE, inSheets, paperOf, sheetMarkup, type Paper, type PaperSlide } from './paper'
export { slideSvg } from './slide-svg'
