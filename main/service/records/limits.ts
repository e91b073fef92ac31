/** The checks of the current billing period. */
export interface RegistryLimits {
  /** Null: no end is stated. */
  limit: number | null
  used: number
  /** Whether one more may begin. */
  available: boolean
}
