export { applySparklineAdditions, removeSparklines } from './sparklines'
