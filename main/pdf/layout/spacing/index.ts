export { applySpacingChain, spaceTexts } from './spacing-chain'
