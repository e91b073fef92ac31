export { PROXY_VARIABLES, installProxy, proxyAddress } from './proxy'
export { fetchRemoteImage } from './remote-image'
