import { errorBody } from '@/core/requests/errors.ts'
import { sameId } from '@/core/text.ts'
import type { AnyValues, FormField } from '@/ui/forms/formFields.ts'
import { sameValue } from '@/ui/inputs/serializeValue.ts'
import type { useForm } from '@/ui/forms/useForm.ts'
import type { Id } from '@api/common.ts'
import type { EditConflict } from '@api/entries/templates.ts'
import { getCurrentScope, ref, shallowRef } from 'vue'
import type { FieldConflict, MergeRules, Topic } from './threeWayMerge.ts'

/** The version of an entry that a form is based on: the values as the server sent them. Unknown ones are missing. */
export interface BaseVersion<Values extends object> {
  values: Partial<Values>
  editVersion?: Id
}

export type Resolution = keyof FieldConflict['versions']

/** An edit conflict, with the version that the user has chosen. */
export interface TrackedConflict extends FieldConflict {
  choice?: Resolution
}

interface Source<Values extends object, State extends BaseVersion<Values>> {
  /** Loads the current state from the server. */
  read(): Promise<State>
  /** Called when the form contains the merged values. */
  onMerged?(state: State, before: State | undefined): void
  topics?: (values: Values) => Topic[]
  derivedValues?: (values: Values) => Partial<Values>
  /** Fields of the type "slot" whose values aren't text. In these, the later save wins. */
  plain?: string[]
}

const textTypes = ['text', 'longText', 'email', 'tel', 'slot', 'own', 'date', 'time', 'datetime']
const isMarkup = ({ type }: FormField, value: unknown) =>
  (type === 'slot' || type === 'own') && typeof value === 'string'

/**
 * Edit conflicts: two users may change the same entry at the same time, but no text, time or reader may get lost. So
 * each save names the version that the form is based on (`known`). If another user has saved since, the server rejects
 * it, and the app loads the new version and merges it with the form (see `MergeRules`):
 *
 * - Without conflicts, the merged form is sent again at once. The user doesn't notice.
 * - With conflicts, the form stays as it is, and the page shows both versions of each conflict. After the last choice
 *   (`choose()`), the merged values enter the form, and the user saves again. Saving earlier asks again.
 *
 * If somebody saves once more in between, the earlier choices are dropped, since they were about other texts.
 */
export function useEditConflicts<Values extends object, State extends BaseVersion<Values> = BaseVersion<Values>>(
  form: Pick<ReturnType<typeof useForm<Values>>, 'id' | 'values' | 'join' | 'fieldsFor'>,
  { read, onMerged, topics, derivedValues, plain = [] }: Source<Values, State>,
) {
  const known = shallowRef<State>()
  const theirs = shallowRef<State>()
  const conflicts = shallowRef<TrackedConflict[]>([])
  const changedBy = ref<Partial<EditConflict>>({})
  const scope = getCurrentScope()!

  async function merge(latest: State) {
    const [{ threeWayMerge }, { checklistFormat, textFormat }] = await Promise.all([
      import('./threeWayMerge.ts'),
      import('./blockFormats.ts'),
    ])
    const fields = new Map(
      [latest.values, form.values].flatMap(values =>
        form.fieldsFor(values).flatMap(field => (plain.includes(field.name) ? [] : [[field.name, field] as const])),
      ),
    )
    const rules: MergeRules = {
      topics: topics?.(form.values),
      needsDecision: name => textTypes.includes(fields.get(name)?.type ?? ''),
      isSingle: name => fields.get(name)?.type === 'tree',
      blockFormatOf(name, value) {
        if (value instanceof Object && 'quests' in value) return checklistFormat
        const field = fields.get(name)
        return field && isMarkup(field, value) ? textFormat : undefined
      },
      derivedValues: derivedValues as MergeRules['derivedValues'],
    }
    return threeWayMerge(known.value?.values ?? {}, form.values, latest.values, rules)
  }

  /**
   * Merges the latest saved version into the form, unless the user still has to resolve conflicts. Returns whether it
   * was merged.
   */
  async function applyMerged(latest: State) {
    const { values, conflicts: found } = await merge(latest)
    const decided = (names: string[]) => conflicts.value.find(one => one.names.join() === names.join())?.choice
    const tracked = found.map((one): TrackedConflict => ({ ...one, choice: decided(one.names) }))
    theirs.value = latest
    conflicts.value = tracked
    if (!scope.active || tracked.some(({ choice }) => !choice)) return false
    const before = known.value
    known.value = latest
    theirs.value = undefined
    form.join(latest.values, Object.assign(values, ...tracked.map(({ versions, choice }) => versions[choice!])))
    onMerged?.(latest, before)
    return true
  }

  return {
    form,
    /** The saved version that the form is based on. */
    known,
    /** The saved version with which the form has unresolved conflicts, if any. */
    theirs,
    /** The conflicts, including those resolved while the form is open. */
    conflicts,
    /** The users who have saved meanwhile. */
    changedBy,
    /** The names of the fields that the user has changed, and of those in the same topics. */
    touched() {
      const before = (known.value?.values ?? {}) as AnyValues
      const isOwn = (name: string) => !(name in before) || !sameValue(before[name], (form.values as AnyValues)[name])
      const linked = (topics?.(form.values) ?? []).map(({ leads, rest = [] }) => [...leads, ...rest])
      return Object.keys(form.values).filter(name =>
        [name, ...linked.filter(names => names.includes(name)).flat()].some(isOwn),
      )
    },

    /**
     * Sends the form. If another user has saved meanwhile, merges both versions and sends again. Returns undefined if
     * the user has to resolve conflicts first.
     */
    async sendMerged<Saved>(send: () => Promise<Saved>): Promise<Saved | undefined> {
      try {
        return await send()
      } catch (failure) {
        const conflict = errorBody<EditConflict>(failure)
        if (!conflict.changedBy || !scope.active) throw failure
        const latest = await read()
        if (!scope.active || sameId(latest.editVersion, known.value?.editVersion)) throw failure
        // Somebody has saved again, so the user's earlier choices were about other texts.
        if (!sameId(latest.editVersion, theirs.value?.editVersion)) conflicts.value = []
        changedBy.value = conflict
        return (await applyMerged(latest)) ? this.sendMerged(send) : undefined
      }
    },

    /**
     * Resolves an edit conflict with one of its versions. After the last decision, all of them are merged into the
     * form. The user can still switch between the versions, and each keeps what was typed in it.
     */
    async choose(conflict: TrackedConflict, choice: Resolution) {
      const { versions, choice: previousChoice } = conflict
      if (previousChoice && !theirs.value) {
        const now = Object.keys(versions[previousChoice]!).map(
          name => [name, (form.values as AnyValues)[name]] as const,
        )
        versions[previousChoice] = Object.fromEntries(now)
        Object.assign(form.values, versions[choice])
      }
      conflicts.value = conflicts.value.map(one => (one === conflict ? { ...one, choice } : one))
      if (theirs.value) await applyMerged(theirs.value)
    },
  }
}

export type EditConflicts = Pick<
  ReturnType<typeof useEditConflicts<AnyValues>>,
  'conflicts' | 'changedBy' | 'choose'
> & {
  form: Pick<ReturnType<typeof useForm<AnyValues>>, 'id' | 'fieldsFor'>
}
