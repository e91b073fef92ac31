export { PROGRAMS, PdfExports } from './pdf-exports'
