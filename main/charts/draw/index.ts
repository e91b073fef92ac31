export { drawChart } from './build-chart'
export { paintChart } from './canvas'
export { paletteColor } from './looks'
export { chartMarkup, chartSvg } from './svg'
