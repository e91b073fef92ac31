export { hexLuminance, isNearWhite, isWhite } from './colors'
export { coveredShare, extractBackgroundPanels, extractFullBleedTiles, extractPageBackground } from './page-backgrounds'
export { extractTextBackdrops } from './text-backdrops'
