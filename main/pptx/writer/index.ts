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
export { appendRawElements, materializeSlide } from './materialize'
export { patchedElementXml } from './patched-element'
export { commitSaved, patchSlideXml, savePptx, slideIsDirty } from './save-pptx'
