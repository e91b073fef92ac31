export { type BodyElement, type NoteNumbering, type ParsedDocx } from './document'
export {
  type BlockBase,
  type DocBlock,
  type FieldDisplay,
  type ImageBlock,
  type BookmarkTag,
  type ParagraphBlock,
  type PassthroughBlock,
  type SdtShell,
  type TableBlock,
} from './blocks'
export {
  type CharacterFormat,
  type ColorTone,
  type DocRun,
  type InlineControl,
  type RevisionInfo,
  type RevisionRecord,
  type RunImage,
  type RunLink,
  type StoryKey,
  type UnderlineStyle,
} from './text'
export {
  type BorderSide,
  type ListKind,
  type ListReference,
  type OldParagraphProperties,
  type ParagraphAlign,
  type ParagraphChange,
  type ParagraphFormat,
  type ParagraphIndent,
  type ParagraphFrame,
  type TabStop,
} from './paragraphs'
export {
  type BorderLine,
  type BorderLines,
  type CellMargins,
  type CellParagraph,
  type FloatPosition,
  type TableCellModel,
  type TableLook,
  type TableModel,
} from './tables'
export {
  type AnchorMeta,
  type AnchorPagePos,
  type DrawingEdit,
  type ImageCrop,
  type ImageMeta,
  type ImagePlacement,
  type ImageWrap,
  type MarginPlace,
  type PictureBorder,
} from './images'
export {
  type ChartDisplay,
  type DiagramDisplay,
  type DiagramShape,
  type DocTextbox,
  type DrawingDisplay,
  type Gradient,
  type DrawnRun,
  type TextboxParagraph,
} from './drawings'
export type { HfCell, HfImage, HfParagraph, HfPartInfo } from './headers'
export {
  type DocDefaults,
  type LineSpacing,
  type StyleDisplay,
  type StyleInfo,
  type StyleMap,
  type TableRegionDisplay,
  type TableStyleDisplay,
  type ThemeColorSlot,
  type ThemeColors,
  type ThemeFonts,
} from './styles'
export {
  type CommentRecord,
  type DocumentProtection,
  type InkRecord,
  type NoteRecord,
  type NoteRun,
  type NoteSpacing,
  type NumberingDefinition,
  type NumberingLevel,
  type PageBorderProps,
  type PageLine,
  type PageSide,
  type PasswordHash,
  type SectionSettings,
  type SourceRecord,
  type WriteProtection,
} from './package-parts'
export {
  type BuildContext,
  type PictureConverters,
  type PictureSource,
  type Relationship,
  type RelationshipMap,
  type RunContext,
} from './context'
export { joined, present, presentOrNone, tableOf } from '../../../common'
