/*
 * Turns the state and value of an answer into texts in the user's language, and the state into an
 * icon. The one-line form drops empty parts, and shows the value as stored if no item is given.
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
import type { Quest, QuestResponse } from '@api/tasks/checklists.ts'
import type { ShownAnswer } from './shownAnswers.ts'

type State = ShownAnswer['state']

/**
 * "partial" is computed for display and is no `QuestState`, so it has its own text.
 */
export const stateText = (state: State) =>
  state === 'partial' ? lang.t('Partially done', 'checklist') : lang.t(`checklist_state_${state}`, 'checklist')

/** Formats an answer in the user's language: numbers are stored with a decimal point. */
export const responseText = (quest: Pick<Quest, 'response'>, text: QuestResponse['response']) =>
  quest.response === 'number' ? lang.number(text ?? '') : (text ?? '')

/** Formats a complete answer in one line. */
export const answerText = ({ state, response, comment }: Omit<QuestResponse, 'item'>, quest?: Quest) =>
  [stateText(state), quest ? responseText(quest, response) : response, comment].filter(Boolean).join(' · ')

/**
 * The `Record` type makes a state without an icon a type error.
 */
export const stateIcons: Record<State, string> = {
  unset: mdiCircleOutline,
  done: mdiCheckCircleOutline,
  problem: mdiAlertCircleOutline,
  skipped: mdiMinusCircleOutline,
  process: mdiCircleSlice4,
  partial: mdiProgressCheck,
}
