export type {
  BorderLine,
  CellParagraph,
  CharacterFormat,
  CommentRecord,
  DiagramDisplay,
  DocBlock,
  DocRun,
  DocTextbox,
  FieldDisplay,
  HfParagraph,
  HfPartInfo,
  ImageBlock,
  ImageCrop,
  ListReference,
  NoteRecord,
  ParagraphBlock,
  ParagraphFormat,
  ParsedDocx,
  PassthroughBlock,
  PictureConverters,
  RevisionInfo,
  RevisionRecord,
  RunLink,
  SectionSettings,
  StyleDisplay,
  TableCellModel,
  TableModel,
  TabStop,
} from './model'
export { PAGE_MARK, TOTAL_PAGES_MARK } from './model'
export { DocxPackageError } from './package'
export { parseDocx } from './read/parse-docx'
export { docxToText } from './read/docx-to-text'
export { markRevisionOf } from './parts/revisions'
export { holdsWholeFields } from './read/runs/kept-fields'
export { rawPPrOf } from './read/text/raw-properties'
export { readSections, type DocSection, type HfType } from './read/document-sections'
export {
  DocxSaveError,
  buildAnchoredTextboxParagraphXml,
  buildBlankDocx,
  editCell,
  editParagraphProperties,
  editRowHeader,
  editTableColumns,
  generateParagraphXml,
  generateTableModelXml,
  saveDocx,
  settleRevisions,
  tablePartsOf,
  withExplicitOff,
  withTableParts,
  withoutSectionEnd,
  type CellEdit,
  type DocxSaveOptions,
  type FinalBlock,
  type ListLevel,
  type NumberingEdits,
  type ParagraphEdit,
  type SaveImage,
  type StyleUpsert,
  type TablePart,
} from './write'
