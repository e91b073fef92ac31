export { SERVICE_STRINGS, type ServiceKey } from './service-strings'
