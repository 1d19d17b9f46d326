import type { Quest } from '@api/tasks/checklists.ts'
import { toRaw } from 'vue'

const key = Symbol('key')
let count = 0

/** Tells an item from the others before it has an id. Its changed copies keep it, and it is never sent. */
export const keyOf = (quest: Quest): number => ((toRaw(quest) as Quest & { [key]?: number })[key] ??= ++count)
