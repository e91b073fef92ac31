// The providers that can write the assistant's answers, in the order in which they are offered.

export interface AiProviderMeta {
  id: string
  label: string
  models: readonly string[]
  defaultModel: string
  /** Shown in the empty field for the key. */
  keyPlaceholder: string
  /** Without an address of the user's own there is no such provider. */
  needsBaseUrl?: true
  /** The provider's public address. Empty where the sign-in or the user gives one. */
  defaultBaseUrl: string
}

export const KESTRO_MODEL_ID = 'kestro-office'

const COMMON_KEY = 'sk-...'

export const AI_PROVIDERS: readonly AiProviderMeta[] = [
  {
    id: 'kestro',
    label: 'Kestro',
    models: [KESTRO_MODEL_ID],
    defaultModel: KESTRO_MODEL_ID,
    keyPlaceholder: 'Not required — sign in to your account',
    defaultBaseUrl: '',
  },
  {
    id: 'ostrivan',
    label: 'Ostrivan',
    models: [
      'claude-opus-4-7',
      'claude-opus-4-8',
      'claude-sonnet-4-6',
      'gpt-5.6',
      'gpt-5.6-terra',
      'gpt-5.6-luna',
      'gemini-3.1-pro-preview',
      'gemini-3-flash-preview',
      'gemini-3.7-flash',
    ],
    defaultModel: 'claude-opus-4-7',
    keyPlaceholder: 'Not required - sign in to Ostrivan',
    defaultBaseUrl: '',
  },
  {
    id: 'anthropic',
    label: 'Claude',
    models: [
      'claude-opus-5',
      'claude-sonnet-5',
      'claude-fable-5',
      'claude-opus-4-8',
      'claude-opus-4-7',
      'claude-sonnet-4-6',
      'claude-haiku-4-5-20251001',
    ],
    defaultModel: 'claude-sonnet-5',
    keyPlaceholder: 'sk-ant-...',
    defaultBaseUrl: 'https://api.anthropic.com',
  },
  {
    id: 'gemini',
    label: 'Gemini',
    models: ['gemini-3.7-flash', 'gemini-3.1-pro-preview', 'gemini-3.6-flash', 'gemini-3.5-flash-lite'],
    defaultModel: 'gemini-3.7-flash',
    keyPlaceholder: 'AIza...',
    defaultBaseUrl: 'https://generativelanguage.googleapis.com/v1beta',
  },
  {
    id: 'deepseek',
    label: 'DeepSeek',
    models: ['deepseek-v4-pro', 'deepseek-v4-flash', 'deepseek-v4-flash-vision-exp'],
    defaultModel: 'deepseek-v4-pro',
    keyPlaceholder: COMMON_KEY,
    defaultBaseUrl: 'https://api.deepseek.com/v1',
  },
  {
    id: 'openai',
    label: 'OpenAI',
    models: ['gpt-5.6-sol', 'gpt-5.6-terra', 'gpt-5.6-luna', 'gpt-5.5', 'gpt-5.4', 'gpt-5.4-mini'],
    defaultModel: 'gpt-5.6-terra',
    keyPlaceholder: COMMON_KEY,
    defaultBaseUrl: 'https://api.openai.com/v1',
  },
  {
    id: 'kimi',
    label: 'Kimi',
    models: ['kimi-k3'],
    defaultModel: 'kimi-k3',
    keyPlaceholder: COMMON_KEY,
    defaultBaseUrl: 'https://api.moonshot.cn/v1',
  },
  {
    id: 'glm',
    label: 'GLM',
    models: ['glm-5.3', 'glm-5.2', 'glm-5-turbo'],
    defaultModel: 'glm-5.3',
    keyPlaceholder: 'xxxxxxxx.xxxxxxxx',
    defaultBaseUrl: 'https://open.bigmodel.cn/api/paas/v4',
  },
  {
    id: 'qwen',
    label: 'Qwen',
    models: ['qwen3.8-max', 'qwen3.7-plus', 'qwen3.7-flash'],
    defaultModel: 'qwen3.8-max',
    keyPlaceholder: COMMON_KEY,
    defaultBaseUrl: 'https://dashscope.aliyuncs.com/compatible-mode/v1',
  },
  {
    id: 'doubao',
    label: 'Doubao',
    models: ['doubao-seed-2-1-pro-260628', 'doubao-seed-2-1-turbo-260628'],
    defaultModel: 'doubao-seed-2-1-pro-260628',
    keyPlaceholder: 'xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx',
    defaultBaseUrl: 'https://ark.cn-beijing.volces.com/api/v3',
  },
  {
    id: 'minimax',
    label: 'MiniMax',
    models: ['MiniMax-M3', 'MiniMax-M2.7'],
    defaultModel: 'MiniMax-M3',
    keyPlaceholder: 'eyJ...',
    defaultBaseUrl: 'https://api.minimaxi.com/v1',
  },
  {
    id: 'xai',
    label: 'Grok',
    models: ['grok-4.6', 'grok-4.5'],
    defaultModel: 'grok-4.6',
    keyPlaceholder: 'xai-...',
    defaultBaseUrl: 'https://api.x.ai/v1',
  },
  {
    id: 'mistral',
    label: 'Mistral',
    models: ['mistral-medium-latest', 'mistral-large-latest', 'mistral-small-latest'],
    defaultModel: 'mistral-medium-latest',
    keyPlaceholder: 'API Key',
    defaultBaseUrl: 'https://api.mistral.ai/v1',
  },
  {
    id: 'openrouter',
    label: 'OpenRouter',
    models: ['openrouter/auto', 'anthropic/claude-sonnet-5', 'openai/gpt-5.6-sol', 'moonshotai/kimi-k3'],
    defaultModel: 'openrouter/auto',
    keyPlaceholder: 'sk-or-...',
    defaultBaseUrl: 'https://openrouter.ai/api/v1',
  },
  {
    id: 'custom',
    label: 'Custom',
    models: [],
    defaultModel: '',
    keyPlaceholder: 'API Key',
    needsBaseUrl: true,
    defaultBaseUrl: '',
  },
]

export function metaOf(id: string): AiProviderMeta | undefined {
  return AI_PROVIDERS.find(provider => provider.id === id)
}
