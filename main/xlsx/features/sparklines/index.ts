export { applySparklineAdditions } from './sparklines'
