export { createPdfHost } from './pdf-host'
