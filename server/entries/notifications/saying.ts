/**
 * What people are told of all that has happened on one entry, in their bell, by mail and on their phones:
 *
 * - What is asked of her stands alone until she has looked. Else it is what was done last, behind any trouble that she hasn't
 *   seen. What several people did alike is one sentence with their names. A deadline comes last.
 * - Behind that stands where and when the entry is, unless the sentences say so, or would be misread.
 * - Then come the words of each, first of those whom the sentences name. What is the same for all is read once.
 */
import type { Texts } from '../../core/texts.ts'
import { hour } from '../../core/time/time.ts'
import type { Entry } from '../entry.ts'
import { placeAndTime } from './moment.ts'
import { isDeadline, isDeed, phrase, toldWith, truthOf, type Action } from '../telling/actions.ts'

export interface Notice {
  action: Action
  createrID: number
  /** Empty where she may not read it. */
  text: string
  isAsked: 0 | 1
  /** She hasn't looked yet. */
  isOpen: 0 | 1
}

export interface About extends Pick<Entry, 'when' | 'where' | 'goesOn'> {
  now: number
  /** When the entry is, as she reads it. */
  time: string
  texts: Texts
  nameOf(createrID: number): string
}

const alike = <One extends Notice>(notices: One[]) => [...Map.groupBy(notices, ({ action }) => action).values()]

/** For each sentence the notices that it tells, the newest first. */
function chosen<One extends Notice>(notices: One[]): One[][] {
  const deeds = notices.filter(({ action }) => !isDeadline(action))
  const open = deeds.filter(({ isOpen }) => isOpen)
  const asked = open.filter(({ isAsked }) => isAsked)
  const trouble = open.filter(({ action }) => truthOf(action).stays === 'trouble')
  const before = deeds.findIndex(({ action }) => action !== deeds[0]!.action)
  const last = trouble.includes(deeds[0]!) ? [] : deeds.slice(0, before < 0 ? undefined : before)
  const deadline = notices.filter(({ action }) => isDeadline(action)).slice(0, 1)
  return [...(asked.length ? alike(asked) : [...alike(trouble), last]), deadline].filter(told => told.length)
}

/** What is said of it by now: an hour may have passed, and what she has seen, or is no longer invited to, asks nothing. */
function actionNow(action: Action, { when, now }: About, isSettled: boolean): Action {
  const passed = when ? now - when.time : -1
  if (action === 'start' && passed >= 0) return 'remind'
  if (action === 'due' && passed > hour) return 'escalation'
  return isSettled && truthOf(action).behind === 'within' ? 'edit' : action
}

const inShort = (names: string[]) => names.slice(0, 3).join(', ') + (names.length > 3 ? ' …' : '')

/** Some sentences bring their own end. */
const inOneLine = (sentences: string[]) =>
  sentences.filter(Boolean).reduce((said, next) => `${said}${/[.…;?？]$/.test(said) ? '' : '.'} ${next}`)

function headlineOf(told: Notice[][], about: About, isSettled: boolean): string {
  const { texts, goesOn, nameOf } = about
  const actions = told.map(([newest]) => newest!.action)
  const isOfLater = !actions.some(isDeadline) && actions.some(action => truthOf(action).days === 'later')
  // The series may have ended since.
  const isOfAllLater = about.time && isOfLater && goesOn?.() !== false
  const time = isOfAllLater ? texts.t('%time and all later dates', 'activity', { '%time': about.time }) : about.time
  const sentences = told.flatMap(notices => {
    const { action, isAsked, isOpen } = notices[0]!
    const names = inShort([...new Set(notices.map(({ createrID }) => nameOf(createrID)))])
    const said = phrase(actionNow(action, about, isSettled), texts, names, time)
    // It isn't done before she says so.
    return isDeed(action) && isAsked && isOpen ? [texts.t('inEvaluationTaskState', 'tasks'), said] : said
  })
  const behind = actions.map(action => truthOf(action).behind)
  const isSaid = !isSettled && behind.includes('within')
  const isTimed = !isSaid && behind.some(one => one === 'time' || one === (isSettled ? 'within' : 'former'))
  const isAlone = behind.every(one => one === 'nothing')
  return inOneLine([...new Set(sentences), isAlone ? '' : placeAndTime(about, isTimed ? time : '')])
}

/** Several people may write the same. */
const isOwn = ({ action }: Notice) => truthOf(action).words === 'talk' || isDeed(action)

/** Each change tells once more how the entry begins, and each reminder what it is about. */
const isFirst = (notice: Notice, at: number, notices: Notice[]) =>
  at === notices.findIndex(one => one.text === notice.text && (one.createrID === notice.createrID || !isOwn(notice)))

/** Of all notices on an entry, the newest first. */
export function say<One extends Notice>(notices: One[], about: About) {
  const told = chosen(notices)
  const isSettled = notices.every(({ isOpen }) => !isOpen)
  return {
    /** The one that the headline begins with. */
    newest: told[0]![0]!,
    headline: headlineOf(told, about, isSettled),
    words: [...new Set([...told.flat(), ...notices])]
      .filter(({ text }) => text)
      .filter(isFirst)
      .map(notice => ({ notice, text: toldWith(notice, about.texts) })),
  }
}
