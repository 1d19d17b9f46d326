import type { Quest, QuestAsset } from '@api/tasks/checklists.ts'
import { shallowRef } from 'vue'

/** What is known of the meters that checklists read. The machines live further up in the house, so main.ts hands it over. */
export const meters = shallowRef<{
  /** So that a slip is found where there is no network, too. */
  prepare: (assets: QuestAsset[]) => void
  /** Why a reading is odd; nothing where it isn't. It takes the place of `former`. */
  oddity: (asset: QuestAsset, value: number, former?: number) => string | undefined
}>()

export const metersOf = (quests: Quest[]): QuestAsset[] =>
  quests.flatMap(({ questType, asset }) => (questType === 'measurement' && asset ? asset : []))

/** For whoever will answer these items, perhaps without a network. */
export const prepareMeters = (quests: Quest[]) => meters.value?.prepare(metersOf(quests))
