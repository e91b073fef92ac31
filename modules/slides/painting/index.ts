export { slideSvg } from './slide-svg'
