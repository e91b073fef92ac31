export { beginsFront, endsFront, frontLinesOf, isFrontField } from './front-matter'
export { createMarkdown } from './markdown'
