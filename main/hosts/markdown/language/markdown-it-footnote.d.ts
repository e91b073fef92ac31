/**
 * Types the footnote plugin as a function that changes the parser given.
 */
declare module 'markdown-it-footnote' {
  import type { MarkdownIt } from 'markdown-it'
  const footnote: (markdown: MarkdownIt) => void
  export default footnote
}
