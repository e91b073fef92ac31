export { connectParts, startSuite } from './suite'
