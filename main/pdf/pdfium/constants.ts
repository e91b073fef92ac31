// PDFium's own numbers.

export const FPDF_PAGEOBJ_TEXT = 1
export const FPDF_PAGEOBJ_PATH = 2
export const FPDF_PAGEOBJ_IMAGE = 3
export const FPDF_PAGEOBJ_SHADING = 4
export const FPDF_PAGEOBJ_FORM = 5

/**
 * Numbers count only within their own group: 2 is a path among page objects, a checkbox among form
 * fields and a move among segments, so never compare across groups.
 */
export const FPDF_ANNOT_WIDGET = 20
export const FPDF_FORMFIELD_CHECKBOX = 2
export const FPDF_FORMFIELD_RADIOBUTTON = 3
export const FPDF_FORMFIELD_COMBOBOX = 4
export const FPDF_FORMFIELD_TEXTFIELD = 6

export const FPDF_SEGMENT_BEZIERTO = 1
export const FPDF_SEGMENT_MOVETO = 2

export const BITMAP_FORMAT_GRAY = 1
export const BITMAP_FORMAT_BGR = 2
export const BITMAP_FORMAT_BGRX = 3
export const BITMAP_FORMAT_BGRA = 4
