export { detectSections, mergeTwinSections } from './detect-sections'
export type { LayoutColumn, LayoutElement, LayoutSection } from './elements'
