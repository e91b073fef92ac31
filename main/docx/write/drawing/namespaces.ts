// Namespaces of drawings that are declared where they are used: the main part of a document need not know them.

export const A_NS = 'http://schemas.openxmlformats.org/drawingml/2006/main'
export const WP_NS = 'http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing'
export const PIC_NS = 'http://schemas.openxmlformats.org/drawingml/2006/picture'
export const CHART_NS = 'http://schemas.openxmlformats.org/drawingml/2006/chart'
export const R_NS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
export const WPS_NS = 'http://schemas.microsoft.com/office/word/2010/wordprocessingShape'
export const MC_NS = 'http://schemas.openxmlformats.org/markup-compatibility/2006'
export const VML_NS = 'urn:schemas-microsoft-com:vml'
