export { hasUnclearImages } from './html-images'
export { applyChanges, findImages, imageSourceChanges, sourceChanges, type ShownImage } from './shown-images'
