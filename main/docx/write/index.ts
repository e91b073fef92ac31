export { generateParagraphXml } from './paragraph/paragraph'
export {
  editParagraphProperties,
  withSectionEnd,
  withoutSectionEnd,
  type ParagraphEdit,
  type ParagraphLookEdit,
  type ParagraphToggle,
} from './paragraph/edit-properties'
export { withNewWords } from './paragraph/control-words'
export { withWholeFormat } from './paragraph/whole-format'
export { buildBlankDocx } from './blank-document'
export { TCPR_ORDER, generateTableModelXml } from './table/table'
export {
  editCell,
  editPartChange,
  editRow,
  editTable,
  editTableColumns,
  emptyCopy,
  tablePartsOf,
  withTableParts,
  type CellEdit,
  type RowEdit,
  type TableEdit,
  type TablePart,
} from './table/edit-table'
export { buildAnchoredTextboxParagraphXml } from './drawing/text-box'
export { boxParagraphs, withBoxContents } from './drawing/box-contents'
export { editDrawing } from './drawing/edit-drawing'
export { pictureXml, type SaveImage } from './drawing/picture'
export { type LevelEdit, type ListLevel } from './list-levels'
export { BLANK_NUMBERING_XML, NUMBERING_ORDER, type NumberingEdits } from './numbering'
export { type DocxSaveOptions, type FinalBlock, type HeaderReference, type SectionEdit } from './save/options'
export { blockRevisionXml, recordInline } from './revisions/record-block'
export { uniqueRevisionIds } from './revisions/revision-ids'
export { rejectDeletions, settleRevisions } from './revisions/settle-revisions'
export { addReferences, withoutReferences } from './save/sections'
export { saveDocx } from './save/save-docx'
export { STYLES_ORDER, type StyleMerge } from './save/style-merge'
export { type StyleUpsert } from './save/style-upserts'
export { readStyling, type Styling, type StylingEdits } from './styling'
