import type { Answer, Id } from '@api/common.ts'
import { cachedResource } from '../requests/cachedResource.ts'

/** Quorl id, module and action to whether it is granted. */
export type RightsTable = Record<string, Record<string, Record<string, unknown>>>

const table = cachedResource('user/rightInfo.json', 'rights', (answer: Answer & { rights?: RightsTable }) => {
  return answer.rights ?? {}
})

/** What the person may do. Nothing is granted until the rights are known; what asks while drawing is drawn again then. */
export const rights = {
  hasAccess: (quorlID: Id, module: string, action: string) => Boolean(table.value?.[quorlID]?.[module]?.[action]),
  hasSomeAccess: (module: string, action: string) =>
    Object.values(table.value ?? {}).some(modules => modules[module]?.[action]),
  /** All that is granted in one quorl. */
  of: (quorlID: Id) => table.value?.[quorlID],
  ready: table.ready,
}
