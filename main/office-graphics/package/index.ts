export {
  A_NS,
  CHART_NS,
  MATH_NS,
  MC_NS,
  OFFICE_NS,
  OFFICE_WORD_NS,
  P14_NS,
  PIC_NS,
  P_NS,
  R_NS,
  SHEET_NS,
  VML_NS,
  W14_NS,
  W15_NS,
  WPS_NS,
  WP_NS,
  W_NS,
  XDR_NS,
} from './namespaces'
export { XML_DECLARATION } from './declaration'
export { withDefaultNamespace } from './default-namespace'
export {
  CONTENT_TYPES_PATH,
  RELATIONSHIPS_TYPE,
  addContentTypes,
  contentTypeOf,
  contentTypesXml,
  removeContentTypes,
  type ContentTypes,
} from './content-types'
export { dropOutdatedParts, isSigned } from './outdated-parts'
export { PackageEditor, type PackageEntrySource, type PackagePlan, type PartContent } from './package-editor'
export { mendLists } from './mended-lists'
export { mendMedia } from './mended-media'
export { mendedPart } from './mended-part'
export { movePart, settleLetterCase } from './moved-parts'
export { nextPartPath, partPathForRels, relativeTarget, relsPathFor, resolveRelTarget } from './part-paths'
export {
  addRelationships,
  maxRelationshipId,
  newRelationshipsPart,
  parseRelationships,
  relationshipIdOf,
  relationshipKind,
  relationshipsXml,
  removeRelationships,
  type NewRelationship,
  type Relationship,
} from './relationships'
export { DEFAULT_THEME_COLORS, THEME_CONTENT_TYPE, newThemeXml } from './new-theme'
export { findUnusedParts, type Follow } from './unused-parts'
export { applyPlan, archiveSource } from './sources'
export { comparePackage, readBackPackage, type PackageBefore } from './read-back'
