export { coverCrop } from './cover-crop'
export { withoutOrientation } from './jpeg-orientation'
export { pictureSize } from './picture-size'
