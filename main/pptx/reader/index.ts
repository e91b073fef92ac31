export { wasRead } from './late-slide'
export { openPptx, parseSlideFromArchive, reparseDeck } from './open-pptx'
export { scanSlide, type ShapeSpan, type SlideScan } from './scan-slide'
export { uid } from './uid'
