export { ServiceProjects } from './service-projects'
export { TabProjects } from './tab-projects'
