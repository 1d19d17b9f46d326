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

  /** Merges the latest saved version with the values of the form. Doesn't change the form. */
  async function merge(latest: State) {
    const [{ threeWayMerge }, { checklistFormat, textFormat }] = await Promise.all([
      import('./threeWayMerge.ts'),
      import('./blockFormats.ts'),
    ])
    const fields = mergeableFields(latest)
    const rules: MergeRules = {
      topics: topics?.(form.values),
      needsDecision: name => textTypes.includes(fields.get(name)?.type ?? ''),
      isSingle: name => fields.get(name)?.type === 'tree',
      blockFormatOf(name, value) {
        const isChecklist = value instanceof Object && 'quests' in value
        if (isChecklist) return checklistFormat
        const field = fields.get(name)
        return field && isMarkup(field, value) ? textFormat : undefined
      },
      derivedValues: derivedValues as MergeRules['derivedValues'],
    }
    const baseValues = known.value?.values ?? {}
    return threeWayMerge(baseValues, form.values, latest.values, rules)
  }

  /** Returns the fields of the form and of the latest saved version, by name. */
  function mergeableFields(latest: State): Map<string, FormField> {
    // The values decide which fields there are. If both versions have a field, that of the form applies.
    const fields = [...form.fieldsFor(latest.values), ...form.fieldsFor(form.values)]
    return new Map(fields.filter(({ name }) => !plain.includes(name)).map(field => [field.name, field]))
  }

  /**
   * Merges the latest saved version into the form, unless the user still has to resolve conflicts. Returns whether it
   * was merged.
   */
  async function applyMerged(latest: State) {
    const merged = await merge(latest)
    const trackedConflicts = merged.conflicts.map(withPreviousChoice)
    theirs.value = latest
    conflicts.value = trackedConflicts
    const isResolved = trackedConflicts.every(({ choice }) => choice)
    if (!scope.active || !isResolved) return false

    const previousVersion = known.value
    known.value = latest
    theirs.value = undefined
    const chosenValues = trackedConflicts.map(({ versions, choice }) => versions[choice!])
    form.join(latest.values, Object.assign(merged.values, ...chosenValues))
    onMerged?.(latest, previousVersion)
    return true
  }

  /** Adds what the user has chosen for the same conflict before, if anything. */
  function withPreviousChoice(conflict: FieldConflict): TrackedConflict {
    const names = conflict.names.join()
    const previous = conflicts.value.find(tracked => tracked.names.join() === names)
    return { ...conflict, choice: previous?.choice }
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
      const baseValues = (known.value?.values ?? {}) as AnyValues
      const formValues = form.values as AnyValues
      const hasChanged = (name: string) => !(name in baseValues) || !sameValue(baseValues[name], formValues[name])

      const allTopics = topics?.(form.values) ?? []
      const namesByTopic = allTopics.map(({ leads, rest = [] }) => [...leads, ...rest])
      const changedTopics = namesByTopic.filter(names => names.some(hasChanged))
      const isInChangedTopic = (name: string) => changedTopics.some(names => names.includes(name))
      return Object.keys(formValues).filter(name => hasChanged(name) || isInChangedTopic(name))
    },

    /**
     * Call this if another user has deleted the entry, so that the form creates a new one. Conflicts that the user hasn't
     * resolved yet end then, and the form keeps the user's own version.
     */
    markDeleted() {
      known.value = undefined
      if (!theirs.value) return
      theirs.value = undefined
      conflicts.value = []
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
        const isEditConflict = Boolean(conflict.changedBy)
        if (!isEditConflict || !scope.active) throw failure

        const latest = await read()
        const isAlreadyKnown = sameId(latest.editVersion, known.value?.editVersion)
        if (isAlreadyKnown || !scope.active) throw failure

        // Somebody has saved again, so the user's earlier choices were about other texts.
        if (!sameId(latest.editVersion, theirs.value?.editVersion)) conflicts.value = []
        changedBy.value = conflict
        const isMerged = await applyMerged(latest)
        return isMerged ? this.sendMerged(send) : undefined
      }
    },

    /**
     * Resolves an edit conflict with one of its versions. After the last decision, all of them are merged into the
     * form. The user can still switch between the versions, and each keeps what was typed in it.
     */
    async choose(conflict: TrackedConflict, choice: Resolution) {
      const { versions, choice: previousChoice } = conflict
      const isMerged = !theirs.value
      if (previousChoice && isMerged) {
        // The form contains the previous choice, perhaps with later input: store that before switching.
        const names = Object.keys(versions[previousChoice]!)
        const formValues = form.values as AnyValues
        versions[previousChoice] = Object.fromEntries(names.map(name => [name, formValues[name]]))
        Object.assign(form.values, versions[choice])
      }
      conflicts.value = conflicts.value.map(tracked => (tracked === conflict ? { ...tracked, choice } : tracked))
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
