// Namespaces of the vocabularies in office files, named after the prefixes that they usually have there.

const OPEN_XML = 'http://schemas.openxmlformats.org'
const WORD_EXTENSIONS = 'http://schemas.microsoft.com/office/word'

export const W_NS = `${OPEN_XML}/wordprocessingml/2006/main`
export const WP_NS = `${OPEN_XML}/drawingml/2006/wordprocessingDrawing`
export const WPS_NS = `${WORD_EXTENSIONS}/2010/wordprocessingShape`
export const W14_NS = `${WORD_EXTENSIONS}/2010/wordml`
export const W15_NS = `${WORD_EXTENSIONS}/2012/wordml`
/** Workbooks use theirs without a prefix. */
export const SHEET_NS = `${OPEN_XML}/spreadsheetml/2006/main`
export const XDR_NS = `${OPEN_XML}/drawingml/2006/spreadsheetDrawing`
export const P_NS = `${OPEN_XML}/presentationml/2006/main`
export const P14_NS = 'http://schemas.microsoft.com/office/powerpoint/2010/main'
export const A_NS = `${OPEN_XML}/drawingml/2006/main`
export const PIC_NS = `${OPEN_XML}/drawingml/2006/picture`
export const CHART_NS = `${OPEN_XML}/drawingml/2006/chart`
export const MATH_NS = `${OPEN_XML}/officeDocument/2006/math`
export const MC_NS = `${OPEN_XML}/markup-compatibility/2006`
export const VML_NS = 'urn:schemas-microsoft-com:vml'
export const OFFICE_NS = 'urn:schemas-microsoft-com:office:office'
export const OFFICE_WORD_NS = 'urn:schemas-microsoft-com:office:word'

/** The namespace of the attributes that name a relationship, such as "r:id". The types of relationships begin with it too. */
export const R_NS = `${OPEN_XML}/officeDocument/2006/relationships`
export const RELATIONSHIPS_NS = `${OPEN_XML}/package/2006/relationships`
export const CONTENT_TYPES_NS = `${OPEN_XML}/package/2006/content-types`
