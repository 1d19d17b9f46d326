import type { Answer, RecipientsJson } from './common.ts'

/** Permissions by hotel ID, module and action. Missing actions aren't granted. */
export type RightsTable = Record<string, Record<string, Record<string, true>>>

/** GET user/rightInfo.json */
export interface RightInfo extends Answer {
  rights: RightsTable
}

export type OverviewRight = 'read' | 'edit' | 'approve' | 'delete'

/**
 * GET {path}.json/{ID}/rights: who may do what with an entry, by its own rights and those of its category, and who may
 * do everything in the whole hotel.
 */
export interface RightsOverview extends Answer {
  itemRights: { [right in OverviewRight]?: RecipientsJson }
  globalRights: RecipientsJson
}
