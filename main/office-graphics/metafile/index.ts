export { drawMetafile, type DrawnSize } from './draw-metafile'
export type { Canvas, DrawingTools } from './surface'
export { drawTiff } from './tiff/draw-tiff'
