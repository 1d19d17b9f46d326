import type { Quest } from '@api/tasks/checklists.ts'
import { toRaw } from 'vue'

const key = Symbol('key')
let count = 0

/**
 * Returns a key that identifies a checklist item even before it has an ID. Changed copies of the item keep the key, and
 * it is never sent.
 */
export const keyOf = (quest: Quest): number => ((toRaw(quest) as Quest & { [key]?: number })[key] ??= ++count)
