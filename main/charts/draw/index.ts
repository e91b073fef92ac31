export { drawChart } from './build-chart'
export { chartMarkup, chartSvg } from './svg'
