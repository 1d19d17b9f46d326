import { ajax } from '@/core/requests/ajax.ts'
import { sameId } from '@/core/text.ts'
import { getDateText, getTimeText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import {
  participationStates,
  type CalendarEvent,
  type ParticipationAction,
  type ParticipationRequest,
  type ParticipationState,
} from '@api/tasks/calendar.ts'
import type { Answer, Id } from '@api/common.ts'
import { getUserActions } from '../taskActions.ts'

/** What somebody can answer, and what she says with it. */
const answers = { accept: 'accepted', maybe: 'maybe', deny: 'denied' } as const
type AnswerAction = keyof typeof answers

export interface AnswerButton {
  state: ParticipationState
  text: string
  isOwn: boolean
}

const rowOf = ({ userStates }: Pick<CalendarEvent, 'userStates'>, userID: Id) =>
  userStates.find(one => sameId(one.recipientID, userID))

export const ownStateOf = (event: CalendarEvent, me: Id) => rowOf(event, me)?.stateString

/** The answers that the server offers her, and the one that she gave. */
export function answerButtons(event: CalendarEvent, me: Id): AnswerButton[] {
  const own = ownStateOf(event, me)
  const offered = getUserActions(event, me).map(({ name }) => name)
  const texts: Record<AnswerAction, string> = {
    accept: lang.t('acceptCalendarAction', 'calendar'),
    maybe: lang.t('maybeCalendarAction', 'calendar'),
    deny: lang.t('denyCalendarAction', 'calendar'),
  }
  return (Object.keys(answers) as AnswerAction[])
    .map(action => ({ action, state: answers[action], text: texts[action], isOwn: own === answers[action] }))
    .filter(({ action, isOwn }) => isOwn || offered.includes(action))
}

/** "You have accepted at 22.12.2026 14:00" */
export function answerText(event: CalendarEvent, me: Id): string {
  const { stateString, since } = rowOf(event, me) ?? {}
  const time = since || event.createTime
  const when = { '%date': getDateText(time), '%time': getTimeText(time) }
  if (stateString === 'accepted') return lang.t('You have accepted at %date %time', 'calendar', when)
  if (stateString === 'maybe') return lang.t('You said maybe at %date %time', 'calendar', when)
  if (stateString === 'denied') return lang.t('You have denied at %date %time', 'calendar', when)
  return ''
}

/** The appointment once somebody has answered. */
export function withAnswer(event: CalendarEvent, userID: Id, stateString: ParticipationState): CalendarEvent {
  const answer = { recipientID: userID, stateString, since: Math.floor(Date.now() / 1000) }
  const others = event.userStates.filter(one => !sameId(one.recipientID, userID))
  return { ...event, ownState: stateString, userStates: [answer, ...others] }
}

export interface StateGroup {
  state: ParticipationState
  people: Id[]
  /** It is open at first: her own, or else the first with somebody in it. */
  isActive: boolean
}

/** Who comes and who doesn't; in her own group she stands first. */
export function stateGroups(event: CalendarEvent, me: Id): StateGroup[] {
  const own = ownStateOf(event, me)
  const groups = participationStates.flatMap(state => {
    const all = event.userStates.filter(one => one.stateString === state).map(one => one.recipientID)
    const people = own === state ? [me, ...all.filter(id => !sameId(id, me))] : all
    return people.length ? { state, people } : []
  })
  return groups.map(group => ({ ...group, isActive: group.state === (own ?? groups[0]!.state) }))
}

/** Reminds somebody who owes an answer, or gives one. */
export function statusAction({ taskID, dayID }: CalendarEvent, action: ParticipationAction, userID: Id) {
  const request: ParticipationRequest = { userID, action, taskID, dayID }
  return ajax('calendar2/doAction').change<Answer>(request)
}

export function sendAnswer(event: CalendarEvent, me: Id, state: ParticipationState) {
  const action = (Object.keys(answers) as AnswerAction[]).find(one => answers[one] === state)!
  const { userID = me } = getUserActions(event, me).find(({ name }) => name === action) ?? {}
  return statusAction(event, action, userID)
}
