export { REGISTRY_STRINGS, type RegistryKey } from './registry-strings'
export { REPORT_TEXTS, type ReportKey } from './report'
