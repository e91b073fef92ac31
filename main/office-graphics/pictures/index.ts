export { coverCrop } from './cover-crop'
export { withoutOrientation } from './jpeg-orientation'
export { dataUrlSize, pictureSize, type PictureSize } from './picture-size'
