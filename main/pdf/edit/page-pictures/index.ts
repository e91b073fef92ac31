export { drawPageImage, drawWholePage } from './draw-pages'
export { editImages } from './edit-images'
export { isSamePlace, listPageImages, verifyImages } from './page-images'
