export type { ExtractedChar, ExtractedImage, ExtractedPage, ExtractedPath, PageRender, Subpath } from './extracted-page'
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
  IrPage,
  IrSection,
  IrSpan,
  IrTable,
  IrTableCell,
  IrTextBlock,
  IrTocEntry,
  PageResult,
  PageSide,
} from './ir-document'
export type { PageShapes, ShapeFill, ShapeStroke } from './shapes'
export type { RawLine, TextUnit, UnitRow } from './text-units'
