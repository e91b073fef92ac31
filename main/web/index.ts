export { fetchFromHost } from './fetch-from-host'
export { PROXY_VARIABLES, installProxy, proxyAddress } from './proxy'
export { fetchRemoteImage } from './remote-image'
export { InterruptedError, readBytes, readJson, readPieces, readText } from './reply-body'
