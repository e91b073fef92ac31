export { SparklineAddError, applySparklineAdditions } from './sparklines'
