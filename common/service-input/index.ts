export { KESTRO_INPUT_MAX } from './limits'
export { label } from './fields'
export {
  counterpartyId,
  documentId,
  documentIdOf,
  isLegacyDocumentId,
  uuidOf as counterpartyUuid,
  uuidOf as fileTemplateId,
  uuidOf as projectUuid,
  workToken,
} from './ids'
export {
  FILE_TEMPLATE_CATEGORIES,
  FILE_TEMPLATE_KINDS,
  cloudDocsQuery,
  draftingStartInput,
  fileTemplateInput,
  librarySearchInput,
  skipRuleIds,
  wantedVersion,
} from './documents'
export {
  DOCUMENT_DEFAULTS_LIMITS,
  fontNameIssue,
  hangingFits,
  marginsOverflow,
  shapeDocumentDefaults,
  type DocumentDefaults,
} from './document-defaults'
export {
  PLAYBOOK_INPUT_MAX,
  PLAYBOOK_SEVERITIES,
  acceptedRuleIds,
  playbookInput,
  type PlaybookInput,
  type PlaybookRule,
  type PlaybookSeverity,
} from './playbooks'
export {
  REGISTRY_MIN_BIRTH_DATE,
  registryCheckInput,
  registryCreateInput,
  registryDecisionInput,
  registryListQuery,
  registryLocalPath,
  registryPatchInput,
  registryQuery,
  registryRunInput,
  registrySectionId,
  registrySectionQuery,
  type CounterpartyFlagDecision,
  type CounterpartySubjectKind,
  type RegistryCreateInput,
  type RegistryPassport,
  type RegistryPatchInput,
} from './registry'
export { isRegistryUrl } from './registry-links'
export { CERTIDAO_EXTENSIONS, certidaoFileIssue, type CertidaoIssue } from './certificate-file'
