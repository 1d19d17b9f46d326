import type { Answer } from './common.ts'

/** Quorl id, module and action to whether it is granted; what is not granted is left out. */
export type RightsTable = Record<string, Record<string, Record<string, true>>>

/** GET user/rightInfo.json */
export interface RightInfo extends Answer {
  rights: RightsTable
}
