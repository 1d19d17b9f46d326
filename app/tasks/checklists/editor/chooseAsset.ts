import type { QuestAsset } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { shallowRef } from 'vue'

/**
 * Lets the user select the machine whose meter is read; undefined if cancelled. Injected by main.ts, since `tasks/`
 * must not import from `operations/`.
 */
export const chooseAsset = shallowRef<(quorlID: Id) => Promise<QuestAsset | undefined>>()
