import { roomLocations, taskCategories, type CategoryTree } from '@/core/org/trees.ts'
import { freeTag, type TagInputItem } from '@/core/people/recipients.ts'
import { sameId } from '@/core/text.ts'
import type { OccurrenceRef } from '@/entries/form/entryFormKind.ts'
import type { FormOpening } from '@/entries/form/formOpening.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { Ref } from 'vue'
import { kindOf } from '../taskKinds.ts'
import { mayCreateIn } from '../taskOffers.ts'
import { checklistForOtherHotel } from './checklistOfForm.ts'
import { typeOfEntry, valuesOfDraft, valuesOfEntry, valuesOfTemplate } from './entryValues.ts'
import { loadExtraValues } from './extraFields.ts'
import { nodeAndText } from './formRequest.ts'
import type { repairFields } from './repairFields.ts'
import { defaultDeadline, renewedDeadline, type TaskForm, type TaskFormKind } from './taskForm.ts'
import { peopleOfTemplate, typePath } from './typeDefaults.ts'

/**
 * Waits until the trees of locations and categories are loaded. Errors are ignored: the form also works without them.
 */
const treesReady = (...trees: (CategoryTree | undefined)[]) => Promise.allSettled(trees.map(tree => tree?.ready?.()))

/** Returns the items that a field shows for a location or category: the node with this ID, and the free text. */
function itemsOf(tree: CategoryTree | undefined, ID: Id | undefined, freeText?: string): TagInputItem[] {
  const node = ID ? tree?.getSearchInputValue(ID) : undefined
  return nodeAndText(node, freeText)
}

type RequestedItems = Partial<Pick<TaskForm, 'location' | 'category'>>

/** Returns the location and category that the URL or the previous page asks for, as far as the trees are loaded. */
export function requestedItems(opened: FormOpening, type: string, quorlID: Id): RequestedItems {
  const { tree } = kindOf(type, quorlID)
  const requested: RequestedItems = {}

  let location = itemsOf(roomLocations, opened.locationID, opened.locExtra)
  if (!location.length && opened.locName) location = [freeTag(opened.locName)]
  if (location.length) requested.location = location

  const defaultCategory = tree === taskCategories ? taskCategories.getDefaultCategory(quorlID) : undefined
  const category = itemsOf(tree, opened.categoryID ?? defaultCategory, opened.catExtra)
  if (category.length) requested.category = category
  return requested
}

interface ContentContext {
  /** The type of the entry. It is set when the form is filled. */
  type: Ref<string>
  /** The entry that is edited. Undefined for a new entry, and for templates. */
  changed: OccurrenceRef | undefined
  readFields: ReturnType<typeof repairFields>
}

/**
 * Functions that fill the form of a task.
 *
 * Several sources fill a new entry. If they set the same field, the last one in this list wins:
 *
 * 1. `newTaskForm()`: defaults, such as a deadline tomorrow at 9:00
 * 2. the category (`useTypeDefaults()`): recipients, observers and text; for repairs and the like also title and
 *    options
 * 3. the URL, or the page that asks for the entry (`fillNew()`): location, category, title and text
 * 4. the template (`valuesOf()`), which only tasks, walks and inspections have: all fields, so that an empty one also
 *    clears what came from 2 or 3. But if it has no recipients or observers, those of the category are used, and if it
 *    has no location, title or text, those of 3.
 * 5. the user's input
 * 6. a draft that is resumed
 *
 * So a category or template that is loaded or selected after the user has begun fills only what they haven't changed.
 * That is the difference between `form.fill()`, which keeps their input, and `form.replace()`. For one exception, see
 * `setPeople()` in `useTypeDefaults.ts`.
 */
export const taskContent = ({ type, changed, readFields }: ContentContext) =>
  ({
    /** Fills in what the URL or the previous page asks for. */
    async fillNew({ opened, quorlID, form }) {
      // Tell users before they fill in a form that the server would reject.
      if (!mayCreateIn(quorlID.value, type.value)) {
        form.refusal.value = lang.t('You don’t have permission to write this here.', 'tasks')
      }

      await treesReady(kindOf(type.value, quorlID.value).tree, roomLocations)
      const { category, location } = requestedItems(opened, type.value, quorlID.value)
      // The category isn't returned with the other values: a template may clear it.
      if (category) form.fill({ category })

      const values: Partial<TaskForm> = {}
      if (location) values.location = location
      if (opened.words) values.headline = opened.words
      if (opened.text) values.body = opened.text
      return form.fill(values)
    },

    beforeFill(event) {
      type.value = typeOfEntry(event)
    },
    async valuesOf(event, { source, options }, { quorlID, entry, form }) {
      const { tree } = kindOf(typeOfEntry(event), event.quorlID)
      await treesReady(tree, roomLocations)
      switch (source) {
        case 'copy':
        case 'draft':
          return valuesOfDraft(event, options, entry.value)
        case 'template': {
          const values = valuesOfTemplate(event, options)
          if (!sameId(event.quorlID, quorlID.value)) {
            return { ...values, checklist: values.checklist && checklistForOtherHotel(values.checklist) }
          }
          // If the template has no people, the entry gets those of its category. This is the template's category,
          // unless the user has already selected another one, which `fill()` keeps.
          form.fill({ category: values.category })
          const path = typePath(tree, event.quorlID, form.values.category[0]?.ID)
          return { ...values, ...peopleOfTemplate(values, path) }
        }
        case 'itself': {
          // Without `changed`, the user edits a template.
          const values = changed ? valuesOfEntry(event, changed.editMode) : valuesOfTemplate(event, options)
          return { ...values, ...(await loadExtraValues(event, readFields)) }
        }
      }
    },
    resume(word) {
      type.value = word
    },
    refreshDefaults(values, time) {
      const previousDefault = defaultDeadline(new Date(time))
      return renewedDeadline(values, { previousDefault, isBegun: true }) ?? {}
    },
  }) satisfies Partial<TaskFormKind>
