export { chatForProvider, streamForProvider } from './providers'
