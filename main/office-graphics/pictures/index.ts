export { coverCrop } from './cover-crop'
export { withoutOrientation } from './jpeg-orientation'
export { partPictureType } from './part-type'
export { dataUrlSize, pictureSize } from './picture-size'
