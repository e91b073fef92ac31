export { startPdfium, type Pdfium } from './module'
export { lendFonts } from './lent-fonts'
export { PdfFile, PdfLoadError, savePdfDocument, withPdfDocument, type PdfLoadErrorCode } from './document'
export { readBytes, readEntry, readUtf16, readUtf8, withAlloc, withBytes, withText, withUtf16 } from './memory'
export {
  fillColor,
  fontSizeOf,
  objectBounds,
  objectMatrix,
  setObjectMatrix,
  strokeColor,
  topObjects,
  type ObjectColor,
  type ObjectMatrix,
} from './objects'
export { accentedLetter, isOwnAccent } from './accents'
export { isStamped } from './stamped-letters'
export { readTags, type CellTag, type TableTag, type TextTag } from './read-tags'
export { readPlacedText, readPlainText, type PlacedText } from './placed-text'
export { bitmapToRgba, type RgbaImage } from './bitmap'
export { drawPage, type PageDrawing } from './draw-page'
export {
  FPDF_ANNOT_WIDGET,
  FPDF_FORMFIELD_CHECKBOX,
  FPDF_FORMFIELD_COMBOBOX,
  FPDF_FORMFIELD_RADIOBUTTON,
  FPDF_FORMFIELD_TEXTFIELD,
  FPDF_PAGEOBJ_FORM,
  FPDF_PAGEOBJ_IMAGE,
  FPDF_PAGEOBJ_PATH,
  FPDF_PAGEOBJ_SHADING,
  FPDF_PAGEOBJ_TEXT,
  FPDF_SEGMENT_BEZIERTO,
  FPDF_SEGMENT_MOVETO,
} from './constants'
