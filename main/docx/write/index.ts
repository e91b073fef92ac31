export { BodyScanError, scanBody, type BodyScan } from './markup/body-scan'
export { splitXmlChildren, type XmlChild } from './markup/children'
export { scan, type ElementEntry } from './markup/elements'
