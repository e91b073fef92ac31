export {
  A_NS,
  CHART_NS,
  CONTENT_TYPES_NS,
  MATH_NS,
  MC_NS,
  OFFICE_NS,
  OFFICE_WORD_NS,
  PIC_NS,
  RELATIONSHIPS_NS,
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
export { CONTENT_TYPES_PATH, XML_DECLARATION, contentTypesXml, relationshipsXml, type NewRelationship } from './new-parts'
export { partPathForRels, relsPathFor, resolveRelTarget } from './part-paths'
