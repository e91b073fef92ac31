export { Registry, type RegistryParts } from './registry'
export { answerRegistryRequests } from './requests'
