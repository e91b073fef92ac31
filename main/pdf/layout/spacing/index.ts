export { applySpacingChain } from './spacing-chain'
