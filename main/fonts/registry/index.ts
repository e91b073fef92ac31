export { SlideFonts } from './slide-fonts'
export { readFaceDir, type FaceRecord } from './face-records'
