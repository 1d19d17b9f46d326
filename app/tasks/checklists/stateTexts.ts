/*
 * Gives each state of a shown answer its words and its icon, so that a state looks the same
 * wherever these are used.
 */
import { lang } from '@/i18n/lang.ts'
import {
  mdiAlertCircleOutline,
  mdiCheckCircleOutline,
  mdiCircleOutline,
  mdiCircleSlice4,
  mdiMinusCircleOutline,
  mdiProgressCheck,
} from '@mdi/js'
import type { ShownAnswer } from './shownAnswers.ts'

type State = ShownAnswer['state']

/**
 * The state becomes part of the translation key: 'done' looks up `checklist_state_done`. Only
 * 'partial' has its own phrase.
 */
export const stateText = (state: State) =>
  state === 'partial' ? lang.t('Partially done', 'checklist') : lang.t(`checklist_state_${state}`, 'checklist')

export const stateIcons: Record<State, string> = {
  unset: mdiCircleOutline,
  done: mdiCheckCircleOutline,
  problem: mdiAlertCircleOutline,
  skipped: mdiMinusCircleOutline,
  process: mdiCircleSlice4,
  partial: mdiProgressCheck,
}
