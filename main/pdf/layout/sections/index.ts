export { detectSections, mergeTwinSections } from './detect-sections'
export { splitByProseColumns } from './prose-columns'
export type { LayoutColumn, LayoutElement, LayoutSection } from './elements'
