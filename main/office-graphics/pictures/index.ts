export { coverCrop } from './cover-crop'
export { withoutOrientation } from './jpeg-orientation'
export { partPictureType } from './part-type'
export { isEndless, naturalSize, pictureSize, type PictureSize } from './picture-size'
