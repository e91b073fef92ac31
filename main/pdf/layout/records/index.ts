export { isInFlow } from './in-flow'
export type { ExtractedChar, ExtractedImage, ExtractedPage, ExtractedPath, PageRender } from './extracted-page'
export type {
  DegradedReason,
  Direction,
  FontKind,
  FurnitureEntry,
  ImageFloat,
  IrBlock,
  IrBorder,
  IrCard,
  IrColumn,
  IrDocument,
  IrFootnote,
  IrImageBlock,
  IrLine,
  IrListInfo,
  IrListLevel,
  IrPage,
  IrSection,
  IrSpan,
  IrTable,
  IrTableCell,
  IrTextBlock,
  IrTocEntry,
  PageResult,
  PageFrame,
  PageSide,
} from './ir-document'
export type { PageShapes, ShapeFill, ShapeOutline, ShapeStroke, Subpath } from './shapes'
export type { RawLine, TextUnit, UnitRow } from './text-units'
