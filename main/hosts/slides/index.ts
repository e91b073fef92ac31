export { createSlidesHost } from './slides-host'
