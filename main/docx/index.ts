export type {
  CellParagraph,
  DocBlock,
  DocRun,
  DocTextbox,
  NoteRecord,
  NumberingDefinition,
  ParagraphBlock,
  ParagraphFormat,
  ParsedDocx,
  PictureConverters,
  RevisionRecord,
  SectionSettings,
  TableCellModel,
  TableModel,
} from './model'
export { PAGE_MARK, TOTAL_PAGES_MARK } from './model'
export { DocxPackageError } from './package'
export { parseDocx } from './read/parse-docx'
export { docxToText } from './read/docx-to-text'
export {
  DocxSaveError,
  applyImageWrap,
  buildAnchoredTextboxParagraphXml,
  buildBlankDocx,
  generateParagraphXml,
  generateTableModelXml,
  saveDocx,
  type AnchoredTextbox,
  type BlankSpacing,
  type DocxSaveOptions,
  type FinalBlock,
  type GenerationContext,
  type HfEdit,
  type ListLevel,
  type NumberingEdits,
  type SaveImage,
  type SaveInk,
  type StyleUpsert,
} from './write'
