export { detectFootnotes } from './detect-footnotes'
