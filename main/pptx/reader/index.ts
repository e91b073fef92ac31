export { listEmbeddedFonts } from './embedded-fonts'
export { renumberDecorations } from './decorations'
export { cloneSlide, overwriteSlide, wasRead } from './late-slide'
export {
  listMasterParts,
  listSlideLayouts,
  numberOnLayout,
  ownPlace,
  placeOnMaster,
  parseLayoutPlaceholders,
  placeByLayout,
  placeholderHint,
  type LayoutInfo,
  type LayoutPlaceholder,
  type MasterPartEntry,
} from './layouts'
export { openPptx, parseSlideFromArchive, reparseDeck } from './open-pptx'
export { rereadBackdrop, rereadElement } from './reread'
export { SHAPE_TAGS, scanSlide } from './scan-slide'
export { sliceGroupChildren, type GroupSlice } from './shapes/group-slices'
export { tableRowGridCols } from './tables/cell-styles'
export { OWN_STYLE_ID } from './tables/table-styles'
export type { PlaceholderRef } from './text/placeholders'
export { DEFAULT_BODY_INSETS } from './text/text-body'
export { parseClrMap } from './theme/color-map'
export { resolveSchemeColor } from './theme/colors'
export { parseTheme } from './theme/theme'
export { uid } from './uid'
