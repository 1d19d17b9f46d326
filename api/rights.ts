import type { Answer, RecipientsJson } from './common.ts'

/** Quorl id, module and action to whether it is granted; what is not granted is left out. */
export type RightsTable = Record<string, Record<string, Record<string, true>>>

/** GET user/rightInfo.json */
export interface RightInfo extends Answer {
  rights: RightsTable
}

export type OverviewRight = 'read' | 'edit' | 'approve' | 'delete'

/** GET {path}.json/{ID}/rights: whom an entry and its category let do what, and who may do all of it in the whole hotel. */
export interface RightsOverview extends Answer {
  itemRights: { [right in OverviewRight]?: RecipientsJson }
  globalRights: RecipientsJson
}
