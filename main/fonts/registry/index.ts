export { fontFaces } from './font-faces'
export { SlideFonts, type SlideFontsOptions } from './slide-fonts'
export { readFaceDir, type FaceRecord } from './face-records'
