export { putPicturesBeside, withPicturesInside } from './assets'
export { createMarkdownHost } from './markdown-host'
