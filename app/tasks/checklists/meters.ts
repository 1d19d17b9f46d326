import type { Quest, QuestAsset } from '@api/tasks/checklists.ts'
import { shallowRef } from 'vue'

/** Data of the meters that checklists read. Injected by main.ts, since `tasks/` must not import from `operations/`. */
export const meters = shallowRef<{
  /** Loads the data in advance, so that mistakes are found offline, too. */
  prepare: (assets: QuestAsset[]) => void
  /** Returns why a reading is implausible, or undefined. `former` is the reading that it replaces. */
  plausibilityError: (asset: QuestAsset, value: number, former?: number) => string | undefined
}>()

export const metersOf = (quests: Quest[]): QuestAsset[] =>
  quests.flatMap(({ questType, asset }) => (questType === 'measurement' && asset ? asset : []))

/** Prepares these items to be answered offline. */
export const prepareMeters = (quests: Quest[]) => meters.value?.prepare(metersOf(quests))
