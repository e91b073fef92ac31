export { drawChart } from './build-chart'
export { paintChart } from './canvas'
export { chartMarkup, chartSvg } from './svg'
