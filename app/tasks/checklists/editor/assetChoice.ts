import type { QuestAsset } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { shallowRef } from 'vue'

/**
 * Lets somebody choose the machine whose meter is read; nothing when she left. The machines live further up in the house,
 * so main.ts hands it over.
 */
export const assetChoice = shallowRef<(quorlID: Id) => Promise<QuestAsset | undefined>>()
