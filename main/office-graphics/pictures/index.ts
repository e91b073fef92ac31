export { coverCrop } from './cover-crop'
export { withoutOrientation } from './jpeg-orientation'
export { pictureSize, type PictureSize } from './picture-size'
