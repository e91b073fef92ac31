export { drawPdfPages } from './draw-pdf-pages'
