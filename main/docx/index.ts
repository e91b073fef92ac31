export type {
  CellParagraph,
  DocBlock,
  DocRun,
  DocTextbox,
  NoteRecord,
  NumberingDefinition,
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
