export { applyHyperlinkEdits } from './links'
