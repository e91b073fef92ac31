export { creationIdExtXml, creationIdXml } from './creation-id'
export {
  elementCNvPrId,
  elementDurableId,
  ensureCreationId,
  findGroupChild,
  groupChildDurableId,
  matchesElementRef,
  slideDurableId,
} from './durable-ids'
export { addChart, editChartElement, getChartElementData, markChartEditable, type ChartElementData } from './charts/charts'
export type { ChartEditPatch } from './charts/chart-edits'
export type { ChartSpec, ChartSpecSeries } from './charts/chart-space'
export { appendRawElements, materializeSlide } from './materialize'
export { patchedElementXml } from './patched-element'
export { packageRelationshipGraph, type RelationshipGraph } from './relationship-graph'
export { commitSaved, patchSlideXml, savePptx, slideIsDirty } from './save-pptx'
export { nextCNvPrId } from './shape-ids'
export { hex6, srgbClrXml } from './shapes/colors'
export { buildFillXml, patchElementFill, type FillPatch, type GradientPatch } from './shapes/fills'
export { patchPictureSrcRect } from './shapes/pictures'
export { isConnectorXml } from './shapes/shape-parts'
export { modelStrokeToPatch, patchElementStroke, type StrokePatch } from './shapes/strokes'
export { patchElementXfrm, xfrmXml } from './shapes/transforms'
export { addSmartArt, type SmartArtOptions } from './smartart'
export { generateParagraphXml } from './text/paragraphs'
export { isSoftBreakRun } from './text/runs'
export { patchBodyPrAutofit, patchTextBody, patchTextElementXml } from './text/text-body'
