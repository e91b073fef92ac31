export { detectSignatures } from './detect-signatures'
