export { areFigures, isCaption, extractIrDocument, joinParagraphs, type ExtractDocumentOptions } from './document'
export type {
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
  PageRender,
  PageResult,
  PageFrame,
  PageSide,
  ShapeFill,
  ShapeOutline,
  ShapeStroke,
  Subpath,
} from './records'
export { isInFlow } from './records'
export { isNearWhite } from './backgrounds'
export { drawPages, stripTrailingStyleWords } from './reading'
export {
  approxEq,
  isEastAsianScript,
  isNoSpaceScript,
  median,
  overlapRatio,
  rectCenterX,
  rectCenterY,
  rectHeight,
  rectUnionAll,
  rectWidth,
  sum,
  type Rect,
  type Script,
} from './measures'
export { rowBoundaries } from './panels'
export { framePicture } from './pipeline'
export { detectCellHAlign } from './ruled-tables'
export { hasFiguresAlone } from './text'
