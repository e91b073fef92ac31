export { activeProvider, cloudToolsEnabled, resolveAiSettings } from './ai-settings'
export { AiSettingsStore } from './settings-store'
