export { coverCrop } from './cover-crop'
export { withoutOrientation } from './jpeg-orientation'
export { dataUrlSize, pictureSize } from './picture-size'
