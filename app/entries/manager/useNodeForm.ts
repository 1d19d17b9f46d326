import type { TagInputItem } from '@/core/people/recipients.ts'
import { filterTree, createTree, type CategoryTree } from '@/core/org/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { sameId } from '@/core/text.ts'
import type { Topic } from '@/entries/conflicts/threeWayMerge.ts'
import { useEditConflicts, type BaseVersion } from '@/entries/conflicts/useEditConflicts.ts'
import { leaveGuard } from '@/entries/leaveGuard.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { DialogButton, Message } from '@/ui/dialogs/ConfirmModal.vue'
import type { AnyValues, FormEntry, FormField } from '@/ui/forms/formFields.ts'
import { useForm, type Form } from '@/ui/forms/useForm.ts'
import { useBusy } from '@/ui/dialogs/useBusy.ts'
import type { Answer, Id } from '@api/common.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import { unsavedChangesTexts } from './unsavedChangesTexts.ts'

/** The node that is open in the tree manager, with callbacks for its form. */
export interface OpenNode {
  /** Key of the form. A new key recreates it. */
  key: string
  tree: CategoryTree
  quorlID: Id
  /** The existing node. Undefined for a new one. */
  own?: CategoryTreeNode
  /** The path from the root to the parent. */
  ancestors: CategoryTreeNode[]
  saved: () => void
  /** Called after deletion, to select the parent. */
  deleted: () => void
  /** Opens the form for a new child. */
  add: () => void
}

interface NodePosition {
  /** The parent node, as the value of its input. Empty for the top level. */
  parent: TagInputItem[]
}

interface NodeKind<Values> {
  /** Values of an existing node, or initial values of a new one. */
  valuesOf: (node?: CategoryTreeNode) => Values
  /** `place` is the input for the parent node, which still needs a label. */
  fields: (
    values: Values & NodePosition,
    place: Omit<Extract<FormField<NodePosition>, { type: 'tree' }>, 'label'>,
  ) => FormEntry<Values & NodePosition>[]
  request: (values: Values, parentID: Id) => { path: string; body: object }
  /** Fields that depend on each other. If another user has changed any of them, they become one edit conflict. */
  topics?: Topic[]
  /**
   * The confirmation before the node is deleted. With `recursive`, the user can also delete all descendants. Otherwise
   * they move up one level.
   */
  question: () => Message & { recursive?: string }
  remove: (recursive: boolean) => Promise<Answer>
}

/** Returns the ancestors of a node at its new position in the form. The node inherits their settings. */
export function ancestorsAt({ tree, ancestors }: OpenNode, [parent]: TagInputItem[]): CategoryTreeNode[] {
  const path = parent?.ID ? tree.getPath(parent.ID) : undefined
  // Without a parent, the node is just below the root.
  return path ?? ancestors.slice(0, 1)
}

/** The form of a tree node: its parent, saving, deleting and edit conflicts. The kind of node adds its own fields. */
export function useNodeForm<Values extends object>(at: OpenNode, kind: NodeKind<Values>) {
  const { tree, quorlID, own, ancestors } = at
  const root = ancestors[0] ?? own!
  const placeBelow = (node: CategoryTreeNode | undefined): NodePosition => {
    const parent = node && tree.getSearchInputValue(node.ID)
    return { parent: parent ? [parent] : [] }
  }
  // Leave out the node itself, since it can't be moved into itself.
  const validParents = { [Number(quorlID)]: filterTree(root, node => !sameId(node.ID, own?.ID)) }

  const form = useForm<Values & NodePosition>({ ...placeBelow(ancestors.at(-1)), ...kind.valuesOf(own) }, values =>
    kind.fields(values, {
      name: 'parent',
      type: 'tree',
      hint: lang.t('Leave this empty for the top level.', 'tasks'),
      tree: createTree(() => validParents),
      quorlID,
    }),
  )
  leaveGuard.arm({ isUnsaved: () => form.changed, texts: unsavedChangesTexts })

  /** Returns the stored version of the node at the end of this path from the root. */
  function storedVersion(path: CategoryTreeNode[]): BaseVersion<Values & NodePosition> {
    const node = path.at(-1)
    const parent = path.at(-2)
    return {
      values: { ...placeBelow(parent), ...kind.valuesOf(node) },
      editVersion: (node?.editVersion as Id | undefined) ?? 0,
    }
  }
  const editConflicts = useEditConflicts<Values & NodePosition>(form, {
    async read() {
      await tree.fresh?.()
      return storedVersion(tree.getPath(own!.ID) ?? [])
    },
    topics: () => kind.topics ?? [],
  })
  if (own) editConflicts.known.value = storedVersion([...ancestors, own])

  async function save() {
    let sentValues: Partial<Values & NodePosition> = {}
    function send() {
      sentValues = { ...form.values }
      const { parent, ...values } = form.values
      const { path, body } = kind.request(values as Values, parent[0]?.ID ?? root.ID)
      const editVersion = editConflicts.known.value?.editVersion
      return ajax(path).change<Answer & { editVersion?: Id }>({ ...body, editVersion })
    }
    const saved = await form.submit(() => editConflicts.sendMerged(send))
    if (!saved) return
    // If the user leaves before the tree is reloaded, their own change must not look like a conflict.
    if (saved.editVersion) editConflicts.known.value = { values: sentValues, editVersion: saved.editVersion }
    at.saved()
  }

  /** Asks whether to delete the node. Returns undefined if not. */
  async function chooseDeletion(): Promise<'delete' | 'deleteRecursive' | undefined> {
    const { recursive: recursiveLabel, ...question } = kind.question()
    const buttons: DialogButton<'cancel' | 'delete' | 'deleteRecursive'>[] = [
      { id: 'cancel', text: lang.t('Cancel', 'tasks') },
    ]
    const hasChildren = Boolean(own?.children?.length)
    if (recursiveLabel && hasChildren) {
      buttons.push({ id: 'deleteRecursive', text: recursiveLabel, kind: 'danger' })
    }
    buttons.push({ id: 'delete', text: lang.t('Delete', 'tasks'), kind: 'danger' })
    const choice = await confirmModal.ask({ ...question, buttons })
    return choice === 'cancel' ? undefined : choice
  }

  const { busy: changing, run } = useBusy()
  const remove = () =>
    run(async () => {
      const deletion = await chooseDeletion()
      if (!deletion) return
      await kind.remove(deletion === 'deleteRecursive')
      form.markSaved()
      at.deleted()
    })

  return {
    at,
    form,
    editConflicts,
    save,
    busy: form.busy,
    isChanged: () => form.changed,
    remove,
    /** Runs a change that is saved immediately, independent of the form. Only one runs at a time. */
    run,
    changing,
  }
}

export type NodeForm = Omit<ReturnType<typeof useNodeForm<AnyValues>>, 'form'> & { form: Form }
