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

/** The responses to an invitation, and the state that each leads to. */
const stateAfter = { accept: 'accepted', maybe: 'maybe', deny: 'denied' } as const
type AnswerAction = keyof typeof stateAfter

export interface ResponseButton {
  state: ParticipationState
  text: string
  isOwn: boolean
}

const rowOf = ({ userStates }: Pick<CalendarEvent, 'userStates'>, userID: Id) =>
  userStates.find(row => sameId(row.recipientID, userID))

export const ownStateOf = (event: CalendarEvent, me: Id) => rowOf(event, me)?.stateString

/** Returns the buttons with which the user can respond to an invitation. The current response is marked. */
export function responseButtons(event: CalendarEvent, me: Id): ResponseButton[] {
  const ownState = ownStateOf(event, me)
  const possibleActions = getUserActions(event, me).map(({ name }) => name)
  const texts: Record<AnswerAction, string> = {
    accept: lang.t('acceptCalendarAction', 'calendar'),
    maybe: lang.t('maybeCalendarAction', 'calendar'),
    deny: lang.t('denyCalendarAction', 'calendar'),
  }
  const allActions = Object.keys(stateAfter) as AnswerAction[]
  return allActions
    .map(action => ({ action, state: stateAfter[action], text: texts[action], isOwn: ownState === stateAfter[action] }))
    .filter(({ action, isOwn }) => isOwn || possibleActions.includes(action))
}

/** Describes the user's response, such as "You have accepted at 22.12.2026 14:00". */
export function participationText(event: CalendarEvent, me: Id): string {
  const { stateString, since } = rowOf(event, me) ?? {}
  const time = since || event.createTime
  const when = { '%date': getDateText(time), '%time': getTimeText(time) }
  if (stateString === 'accepted') return lang.t('You have accepted at %date %time', 'calendar', when)
  if (stateString === 'maybe') return lang.t('You said maybe at %date %time', 'calendar', when)
  if (stateString === 'denied') return lang.t('You have denied at %date %time', 'calendar', when)
  return ''
}

/** Returns the appointment with this user's new response, for the optimistic update. */
export function withResponse(event: CalendarEvent, userID: Id, stateString: ParticipationState): CalendarEvent {
  const answer = { recipientID: userID, stateString, since: Math.floor(Date.now() / 1000) }
  const otherStates = event.userStates.filter(row => !sameId(row.recipientID, userID))
  return { ...event, ownState: stateString, userStates: [answer, ...otherStates] }
}

export interface StateGroup {
  state: ParticipationState
  people: Id[]
  /** Whether the group is expanded at first: the user's own group, or else the first one. */
  isActive: boolean
}

/** Groups participants by response. The user comes first in their own group. */
export function stateGroups(event: CalendarEvent, me: Id): StateGroup[] {
  const ownState = ownStateOf(event, me)
  const peopleIn = (state: ParticipationState) => {
    const people = event.userStates.filter(row => row.stateString === state).map(row => row.recipientID)
    return state === ownState ? [me, ...people.filter(id => !sameId(id, me))] : people
  }
  const groups = participationStates
    .map(state => ({ state, people: peopleIn(state) }))
    .filter(({ people }) => people.length > 0)
  const activeState = ownState ?? groups[0]?.state
  return groups.map(group => ({ ...group, isActive: group.state === activeState }))
}

/** Sends the user's own response, or reminds a participant who hasn't responded. */
export function sendAction({ taskID, dayID }: CalendarEvent, action: ParticipationAction, userID: Id) {
  const request: ParticipationRequest = { userID, action, taskID, dayID }
  return ajax('calendar2/doAction').change<Answer>(request)
}

export function sendResponse(event: CalendarEvent, me: Id, state: ParticipationState) {
  const allActions = Object.keys(stateAfter) as AnswerAction[]
  const action = allActions.find(name => stateAfter[name] === state)!
  const possibleAction = getUserActions(event, me).find(({ name }) => name === action)
  return sendAction(event, action, possibleAction?.userID ?? me)
}
