import { answerOf } from '@/core/requests/refusal.ts'
import { sameId } from '@/core/text.ts'
import type { AnyValues, FormField } from '@/ui/forms/formFields.ts'
import { sameValue } from '@/ui/inputs/sameValue.ts'
import type { useForm } from '@/ui/forms/useForm.ts'
import type { Id } from '@api/common.ts'
import type { EditConflict } from '@api/entries/templates.ts'
import { onScopeDispose, ref, shallowRef } from 'vue'
import type { Question, Rules, Topic } from './joining.ts'

/** What a form was filled with, as the server told it. What isn't known of it is left out. */
export interface Known<Values extends object> {
  values: Partial<Values>
  editVersion?: Id
}

export type Choice = keyof Question['versions']

/** Something that two have changed, and what she has decided. */
export interface Rivalry extends Question {
  choice?: Choice
}

interface Source<Values extends object, State extends Known<Values>> {
  /** What the server has by now. */
  read(): Promise<State>
  /** The form holds what they have saved, joined with hers. */
  taken?(state: State, before: State | undefined): void
  topics?: (values: Values) => Topic[]
  workedOut?: (values: Values) => Partial<Values>
  /** Though drawn by the page itself, these are no words. */
  plain?: string[]
}

const words = ['text', 'longText', 'email', 'tel', 'slot', 'own', 'date', 'time', 'datetime']
const isMarkup = ({ type }: FormField, value: unknown) =>
  (type === 'slot' || type === 'own') && typeof value === 'string'

/**
 * Where two people change the same, nobody's words, readers or times vanish unasked. Known is what she has decided on: until
 * then nothing of the others' enters the form, and the next save asks again.
 */
export function useOthers<Values extends object, State extends Known<Values> = Known<Values>>(
  form: Pick<ReturnType<typeof useForm<Values>>, 'id' | 'values' | 'join' | 'fieldsFor'>,
  { read, taken, topics, workedOut, plain = [] }: Source<Values, State>,
) {
  const known = shallowRef<State>()
  const theirs = shallowRef<State>()
  const rivalries = shallowRef<Rivalry[]>([])
  const changedBy = ref<Partial<EditConflict>>({})
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  async function joined(latest: State) {
    const [{ join }, { checklistPieces, textPieces }] = await Promise.all([
      import('./joining.ts'),
      import('./pieces.ts'),
    ])
    const fields = new Map(
      [latest.values, form.values].flatMap(values =>
        form.fieldsFor(values).flatMap(field => (plain.includes(field.name) ? [] : [[field.name, field] as const])),
      ),
    )
    const rules: Rules = {
      topics: topics?.(form.values),
      matters: name => words.includes(fields.get(name)?.type ?? ''),
      isSingle: name => fields.get(name)?.type === 'tree',
      piecesOf(name, value) {
        if (value instanceof Object && 'quests' in value) return checklistPieces
        const field = fields.get(name)
        return field && isMarkup(field, value) ? textPieces : undefined
      },
      workedOut: workedOut as Rules['workedOut'],
    }
    return join(known.value?.values ?? {}, form.values, latest.values, rules)
  }

  /** Takes over what they have saved, once there is nothing to be decided any more. */
  async function takeOver(latest: State) {
    const { values, questions } = await joined(latest)
    const decided = (names: string[]) => rivalries.value.find(one => one.names.join() === names.join())?.choice
    const rivals = questions.map((question): Rivalry => ({ ...question, choice: decided(question.names) }))
    theirs.value = latest
    rivalries.value = rivals
    if (isLeft || rivals.some(({ choice }) => !choice)) return false
    const before = known.value
    known.value = latest
    theirs.value = undefined
    form.join(latest.values, Object.assign(values, ...rivals.map(({ versions, choice }) => versions[choice!])))
    taken?.(latest, before)
    return true
  }

  return {
    form,
    /** The values that it was filled with, and whatever else was known with them. */
    known,
    /** What the server has by now, until nothing is to be decided any more. */
    theirs,
    /** What she has to decide, or has decided while the form is open. */
    rivalries,
    changedBy,
    /** The names of what she has changed, and of all that is decided with it. */
    touched() {
      const before = (known.value?.values ?? {}) as AnyValues
      const isOwn = (name: string) => !(name in before) || !sameValue(before[name], (form.values as AnyValues)[name])
      const linked = (topics?.(form.values) ?? []).map(({ leads, rest = [] }) => [...leads, ...rest])
      return Object.keys(form.values).filter(name =>
        [name, ...linked.filter(names => names.includes(name)).flat()].some(isOwn),
      )
    },

    /** Sends the form. Where somebody else was faster, it is joined and sent again; nothing comes back where she has to decide first. */
    async sendAfterOthers<Saved>(send: () => Promise<Saved>): Promise<Saved | undefined> {
      try {
        return await send()
      } catch (failure) {
        const conflict = answerOf<EditConflict>(failure)
        if (!conflict.changedBy || isLeft) throw failure
        const latest = await read()
        if (isLeft || sameId(latest.editVersion, known.value?.editVersion)) throw failure
        // What she has said of other words doesn't hold for these.
        if (!sameId(latest.editVersion, theirs.value?.editVersion)) rivalries.value = []
        changedBy.value = conflict
        return (await takeOver(latest)) ? this.sendAfterOthers(send) : undefined
      }
    },

    /** With the last decision all is taken over. Afterwards she can change her mind, and finds what she has typed since. */
    async choose(rivalry: Rivalry, choice: Choice) {
      const { versions, choice: former } = rivalry
      if (former && !theirs.value) {
        const now = Object.keys(versions[former]!).map(name => [name, (form.values as AnyValues)[name]] as const)
        versions[former] = Object.fromEntries(now)
        Object.assign(form.values, versions[choice])
      }
      rivalries.value = rivalries.value.map(one => (one === rivalry ? { ...one, choice } : one))
      if (theirs.value) await takeOver(theirs.value)
    },
  }
}

export type Others = Pick<ReturnType<typeof useOthers<AnyValues>>, 'rivalries' | 'changedBy' | 'choose'> & {
  form: Pick<ReturnType<typeof useForm<AnyValues>>, 'id' | 'fieldsFor'>
}
