export { applyTextShapeStyles } from './text-decorations'
