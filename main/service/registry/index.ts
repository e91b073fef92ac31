export { Registry, type RegistryParts } from './registry'
export { answerRegistryRequests, type RegistrySurroundings } from './requests'
