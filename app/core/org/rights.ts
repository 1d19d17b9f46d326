import type { Answer, Id } from '@api/common.ts'
import { cachedResource } from '../requests/cachedResource.ts'

/** Whether an action is granted, by hotel ID, module and action. */
export type RightsTable = Record<string, Record<string, Record<string, unknown>>>

const table = cachedResource('user/rightInfo.json', 'rights', (response: Answer & { rights?: RightsTable }) => {
  return response.rights ?? {}
})

/** The permissions of the user. Reactive: nothing is granted until they are loaded. */
export const rights = {
  hasAccess: (quorlID: Id, module: string, action: string) => Boolean(table.value?.[quorlID]?.[module]?.[action]),
  hasSomeAccess: (module: string, action: string) =>
    Object.values(table.value ?? {}).some(modules => modules[module]?.[action]),
  /** All permissions of the user in one hotel. */
  of: (quorlID: Id) => table.value?.[quorlID],
  ready: table.ready,
}
