export { DeckError } from './errors'
export { LAYOUTS_FOLDER, MASTERS_FOLDER, PRESENTATION_PATH, PackageArchive, type SlideChain, type SlideSize } from './package-archive'
export type { Deck, OpenedDeck, Slide } from './deck'
export type {
  ChartElement,
  ConnectionRef,
  EditMarks,
  ElementAnchor,
  GroupElement,
  PassthroughElement,
  PictureElement,
  ShapeElement,
  SlideElement,
  TableElement,
} from './elements'
export type { AdjustValues, ElementTransform, Offset } from './geometry'
export type { Effects, Glow, Reflection, Rotation3D, Scene3D, Shadow } from './effects'
export type { ParagraphProperties, ParagraphProperty, ParagraphSource, ScriptHint, TextBody, TextParagraph, TextRun } from './text'
export type {
  Bullet,
  LevelStyle,
  MasterTextStyles,
  ParagraphSpacing,
  PlaceholderEntry,
  PlaceholderMap,
  TextAlign,
  TextAnchor,
  TextStyle,
} from './text-style'
export type { ColorMap, ColorMapName, Theme } from './theme'
export {
  TABLE_FLAGS,
  type CellBorders,
  type TableCell,
  type TableFlags,
  type TableStyleDef,
  type TableStyleLines,
  type TableStylePart,
  type TableStylePartName,
} from './table'
