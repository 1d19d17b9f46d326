import { entryType } from '@/core/entryTypes.ts'
import { people } from '@/core/people.ts'
import { quorls } from '@/core/quorls.ts'
import { rights } from '@/core/rights.ts'
import { user } from '@/core/user.ts'
import { formFiles } from '@/entries/form/formFiles.ts'
import { useForm } from '@/ui/inputs/useForm.ts'
import type { Id } from '@api/common.ts'
import type { GenericField } from '@api/fields.ts'
import type { TaskEvent } from '@api/tasks.ts'
import type { TemplateRecord } from '@api/templates.ts'
import type { TemplateKind } from '@api/trees.ts'
import { computed, ref, shallowRef } from 'vue'
import { kindOf } from '../taskKinds.ts'
import type { CustomFieldInput } from '../types/dataTypes.ts'
import { checklistOfForm } from './checklistOfForm.ts'
import type { Opened } from './openedForm.ts'
import { taskFields } from './taskFields.ts'
import { extraName, isTask, newTaskForm, type TaskForm } from './taskForm.ts'

/** By which rights somebody may hide an entry, and give it to others. */
const hiding: Record<string, [module: string, action: string]> = {
  REPAIR: ['repair', 'private'],
  GUEST: ['guest', 'private'],
}
const giving: Record<string, [module: string, action: string]> = {
  REPAIR: ['repair', 'createOther'],
  GUEST: ['guest', 'createOther'],
}

const templateKinds: Record<string, TemplateKind> = {
  TASK: 'task',
  TODO: 'task',
  WALK: 'walk',
  INSPECTION: 'inspection',
}

/** What the form of a task, repair, guest request or tool entry is about, and what stands in it. */
export function taskFormState(opened: Opened) {
  const type = ref(opened.type)
  const quorlID = ref<Id>(opened.quorlID ?? user.getSortedQuorls()[0]?.ID ?? '')
  const kind = computed(() => kindOf(type.value, quorlID.value))
  /** The entry that is changed, as it was when the form was opened. */
  const entry = shallowRef<TaskEvent>()
  const template = shallowRef<TemplateRecord>()
  /** The data type of a repair, with its fields; nothing until they are known. */
  const dataTypeID = ref<Id>()
  const customFields = shallowRef<CustomFieldInput[]>()
  /** What a tool or a data type asks for besides. */
  const extras = computed((): GenericField[] =>
    type.value === 'REPAIR' ? (customFields.value ?? []) : (kind.value.tool?.additionalFields ?? []),
  )
  const files = formFiles('tasks/attachement', () => ({ quorlID: quorlID.value }))

  const may = ([module, action]: [string, string]) => rights.hasAccess(quorlID.value, module, action)
  const toolModule = () => kind.value.tool?.accessedType ?? kind.value.tool?.key ?? ''
  const mayHide = computed(() =>
    may(isTask(type.value) ? ['task', 'public'] : (hiding[type.value] ?? [toolModule(), 'private'])),
  )
  const mayChooseOthers = computed(() =>
    may(isTask(type.value) ? ['tasks', 'createOther'] : (giving[type.value] ?? [toolModule(), 'write'])),
  )
  /** Set by what the chosen type says. */
  const isDispatched = ref(false)
  const needsCreater = computed(() => {
    const { createrID, quorlID: place, isTemplate } = entry.value ?? {}
    return !isTemplate && Boolean(createrID) && people.hasLeft(createrID!, place)
  })

  const readersHint = ref('')

  const form = useForm<TaskForm>(newTaskForm(), values =>
    taskFields(values, {
      type: type.value,
      quorlID: quorlID.value,
      kind: kind.value,
      lock: entryType(type.value)?.exclusion,
      mayChooseOthers: mayChooseOthers.value,
      mayHide: mayHide.value,
      isDispatched: isDispatched.value,
      needsCreater: needsCreater.value,
      countsInAnalytics: user.hasProduct('analytics', quorlID.value),
      readersHint: readersHint.value,
      extras: extras.value.map(field => ({ ...field, name: extraName(field.name) })),
    }),
  )
  return {
    opened,
    type,
    quorlID,
    kind,
    entry,
    template,
    dataTypeID,
    customFields,
    extras,
    files,
    uploadApi: files.uploadApi,
    hasOthersFiles: files.areCopies,
    mayHide,
    mayChooseOthers,
    isDispatched,
    needsCreater,
    readersHint,
    /** A template or a draft has said how the work is done. */
    isFilled: ref(false),
    hasListErrors: ref(false),
    form,
    list: checklistOfForm(),
    /** The word for its templates and drafts; nothing for kinds that have neither. */
    templateKind: computed((): TemplateKind | undefined => templateKinds[type.value]),
    quorlName: computed(() => quorls.getName(quorlID.value)),
    timezone: computed(() => quorls.get()?.[quorlID.value]?.timezone),
  }
}

export type TaskFormState = ReturnType<typeof taskFormState>
