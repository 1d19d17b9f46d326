import type { Quest, QuestAsset } from '@api/tasks/checklists.ts'
import { shallowRef } from 'vue'

/**
 * Functions that check the meter readings in checklists. Injected by main.ts, since `tasks/` must not import from
 * `operations/`.
 */
export const meters = shallowRef<{
  /** Loads the meters' previous readings in advance, so that implausible readings are also detected offline. */
  prepare: (assets: QuestAsset[]) => void
  /** Returns why a reading is implausible, or undefined. `former` is the reading that it replaces. */
  plausibilityError: (asset: QuestAsset, value: number, former?: number) => string | undefined
}>()

export const metersOf = (quests: Quest[]): QuestAsset[] =>
  quests.flatMap(({ questType, asset }) => (questType === 'measurement' && asset ? asset : []))

/** Loads the meters in these checklist items in advance, so that their readings can be checked offline. */
export const prepareMeters = (quests: Quest[]) => meters.value?.prepare(metersOf(quests))
