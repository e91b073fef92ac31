export { CloudProjects, cloudProjectExternalUrl } from './past-projects'
export { CloudSignIn, type LoginProgress } from './sign-in'
export {
  isStockPhoto,
  safeHost,
  vrxAnalyzeMedia,
  vrxConvertPdfToDocx,
  vrxGenerateImage,
  vrxImageSearch,
  vrxLoginInfo,
  vrxWebSearch,
} from './tool-commands'
export { vrxSlideGenerate } from './tool-endpoint'
export { CloudTool } from './tool-process'
