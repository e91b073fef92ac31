export { elementSpid, getSlideAnimations, moveParagraphAnimations, pruneTimingForSpids, setSlideAnimations } from './animations/animations'
export { ANIM_EFFECTS } from './animations/effects'
export { ANIM_TRIGGERS, type AnimationItem } from './animations/sequence'
export { createBlankPptx } from './blank-deck'
export { collectPart, importClipboardParts, type PartBundle } from './bundles/part-bundles'
export {
  chooseLayout,
  copySlide,
  importSourceLayout,
  materializeSlideBundle,
  sourceLayoutType,
  sourcePlace,
  withoutLinks,
  writeFitted,
  type SlideBundle,
} from './bundles/slide-bundles'
export type { ChartEditPatch } from './charts/chart-edits'
export type { ChartSpec, ChartSpecSeries } from '../../charts/write'
export {
  addChart,
  addCopiedChart,
  editChartElement,
  getChartElementData,
  learnChartFormulas,
  isChartEditable,
  keepsChartDetails,
  markChartEditable,
  type ChartElementData,
} from './charts/charts'
export { cleanupSupersededSlideResources, removePartWithOwnedResources } from './cleanup'
export { followSlide } from './comment-threads'
export { addSlideComment, deleteSlideComment, getSlideComments, pasteComments } from './comments'
export type { SlideComment } from './comment-records'
export {
  elementCNvPrId,
  elementDurableId,
  ensureCreationId,
  findGroupChild,
  findInGroup,
  groupChildDurableId,
  matchesElementRef,
  slideDurableId,
} from './durable-ids'
export { applyHeaderFooter, continueHeaderFooter, isHeaderFooter, readHeaderFooter, type HeaderFooterState } from './header-footer'
export {
  BUILTIN_LAYOUT_PREFIX,
  builtinLayoutInfos,
  ensureBuiltinLayout,
  offerLayoutOfType,
  shouldOfferBuiltinLayouts,
} from './layouts/builtin-layouts'
export {
  SLIDE_JUMP,
  encodeRunLink,
  ensureRunLinkRels,
  getElementLink,
  getSlideLinks,
  setElementLink,
  type LinkTarget,
  type SlideLinkEntry,
} from './links'
export { addRawElement, appendRawElements, insertRawElements, materializeSlide } from './materialize'
export { cNvPrIdsInXml, deleteElement } from './new-elements/delete-element'
export { buildGrpSpXml, calcBoundingBox } from './new-elements/groups'
export { addMedia, addModel3d } from './new-elements/media'
export { MEDIA_MIME } from './new-elements/media-parts'
export { addImageMediaAndRel, addPicture, pictureXml } from './new-elements/pictures'
export { LINE_KINDS, addElement, type AddElementOptions, type BodyPrSpec } from './new-elements/shapes'
export { addSmartArt } from './new-elements/smartart'
export { newGuid } from './guid'
export { copySlideNotes, getSlideNotes, setSlideNotes } from './notes'
export { patchedElementXml } from './patched-element'
export { nextSlidePath, registerSlide, unregisterLostSlides, unregisterSlide, withoutSlideRefs } from './presentation'
export { addNumberedPart, addRelationship, dropRelationships, relatePart } from './parts'
export { packageRelationshipGraph } from './relationship-graph'
export { contentOf, readBackPptx, wordsOf, type DeckContent } from './read-back'
export { commitSaved, patchSlideXml, savePptx, slideIsDirty } from './save-pptx'
export { addSection, getSections, moveSection, moveSlide, removeSection, renameSection, setSections, type SectionInfo } from './sections'
export { nextCNvPrId } from './shape-ids'
export { hex6, srgbClrXml } from './shapes/colors'
export { patchElementFill, type FillPatch, type GradientPatch } from './shapes/fills'
export { patchPictureSrcRect } from './shapes/pictures'
export { FILL_TAGS, editShapePart, editShapeProperty, isConnectorXml } from './shapes/shape-parts'
export { thousandths, thousandthsOfAll } from './shapes/thousandths'
export { patchElementStroke, type StrokePatch } from './shapes/strokes'
export { hasOwnPlace, patchElementXfrm } from './shapes/transforms'
export {
  coversPage,
  hasWords,
  isBackgroundLikeElement,
  patchSlideBackgroundXml,
  pictureFillXml,
  promoteSlideBackground,
  removeSlideBackgroundXml,
} from './slides/backgrounds'
export { goneSlides, rememberLinks, rememberSlide, returnBelongings, withLinks } from './slides/gone-slides'
export { prepareInsertSlideWithLayout } from './slides/insert-slide'
export { BLANK_SLIDE_XML, placeholderSpXml } from './slides/new-slides'
export {
  TRANSITION_KINDS,
  getSlideTransition,
  isSlideHidden,
  patchSlideShowMasterSpXml,
  readSlideAdvanceTimeXml,
  setSlideAdvanceTime,
  setSlideHidden,
  setSlideTransition,
  type TransitionKind,
} from './slides/slide-settings'
export { addTable, buildTableGridXml, type TableCellSpec, type TableGridBorder, type TableGridOptions } from './tables/new-tables'
export { TABLE_STYLE_PRESETS, type TableStylePreset } from './tables/table-presets'
export { bringTableStyles, ensureTableStyle, tableStylesOf } from './tables/style-list'
export { CELL_ORDER, editTableStyle, type TableStyleEdit } from './tables/table-styles'
export { defaultTextStyle, withStatedStyle, type Stated } from './text/default-style'
export { withLevelStyles } from './text/level-styles'
export { withScaledLetters } from './text/scaled-letters'
export { BODY_ORDER, patchBodyPrAutofit, patchTextBody, patchTextElementXml } from './text/text-body'
export { applyThemeToArchive, remapDeckColors, type ThemeSpec } from './themes'
