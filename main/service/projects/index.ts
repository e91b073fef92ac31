export { ServiceProjects, type ProjectsParts } from './service-projects'
export { TabProjects } from './tab-projects'
