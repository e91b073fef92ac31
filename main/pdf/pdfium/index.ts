export { startPdfium, type Pdfium } from './module'
export { PdfLoadError, withPdfDocument, type PdfLoadErrorCode } from './document'
export { PdfiumMemoryError, readBytes, readUtf16, readUtf8, withAlloc, withBytes, withText } from './memory'
export { bitmapToRgba, type RgbaImage } from './bitmap'
export {
  BITMAP_FORMAT_BGR,
  BITMAP_FORMAT_BGRA,
  BITMAP_FORMAT_BGRX,
  BITMAP_FORMAT_GRAY,
  FPDF_ANNOT_WIDGET,
  FPDF_FORMFIELD_CHECKBOX,
  FPDF_FORMFIELD_RADIOBUTTON,
  FPDF_PAGEOBJ_FORM,
  FPDF_PAGEOBJ_IMAGE,
  FPDF_PAGEOBJ_PATH,
  FPDF_PAGEOBJ_SHADING,
  FPDF_PAGEOBJ_TEXT,
  FPDF_SEGMENT_BEZIERTO,
  FPDF_SEGMENT_MOVETO,
} from './constants'
