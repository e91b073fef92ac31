export { beginsFront, endsFront, frontLinesOf, isFrontField } from './front-matter'
export { createMarkdown } from './markdown'
export { plainSignsAt } from './plain-signs'
