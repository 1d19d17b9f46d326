import type { TagInputItem } from '@/core/people/recipients.ts'
import { filterTree, treeQuestions, type TreeQuestions } from '@/core/house/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { sameId } from '@/core/text.ts'
import type { Topic } from '@/entries/conflicts/joining.ts'
import { useOthers, type Known } from '@/entries/conflicts/useOthers.ts'
import { leaveGuard } from '@/entries/leaveGuard.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { Message } from '@/ui/dialogs/ConfirmModal.vue'
import type { AnyValues, FormEntry, FormField } from '@/ui/forms/formFields.ts'
import { useForm, type Form } from '@/ui/forms/useForm.ts'
import { useBusy } from '@/ui/dialogs/useBusy.ts'
import type { Answer, Id } from '@api/common.ts'
import type { CategoryTreeNode } from '@api/house/trees.ts'
import { unsavedWords } from './unsavedWords.ts'

/** A node that is open in the manager of its tree, and what the manager does for its form. */
export interface OpenNode {
  /** That of its form, which begins anew when this changes. */
  key: string
  tree: TreeQuestions
  quorlID: Id
  /** Nothing for a new one. */
  own?: CategoryTreeNode
  /** From the quorl's first node down to the one that it stands below. */
  above: CategoryTreeNode[]
  saved: () => void
  /** Leads to the node above. */
  deleted: () => void
  /** Begins a new one below it. */
  add: () => void
}

interface Place {
  /** Empty for what stands right below the first node. */
  parent: TagInputItem[]
}

interface NodeKind<Values> {
  /** What a node says of itself, or a new one begins with. */
  valuesOf: (node?: CategoryTreeNode) => Values
  /** `place` is the input for where it stands, which still needs its label. */
  fields: (
    values: Values & Place,
    place: Omit<Extract<FormField<Place>, { type: 'tree' }>, 'label'>,
  ) => FormEntry<Values & Place>[]
  request: (values: Values, parentID: Id) => { path: string; body: object }
  /** What is decided as one where two people change it. */
  topics?: Topic[]
  /** Asked before it is deleted. `recursive` offers to delete what stands below it as well, which else moves up. */
  question: () => Message & { recursive?: string }
  remove: (recursive: boolean) => Promise<Answer>
}

/** From whom a node takes what it doesn't say itself, where its form places it. */
export const pathAbove = ({ tree, above }: OpenNode, [parent]: TagInputItem[]): CategoryTreeNode[] =>
  (parent?.ID && tree.getPath(parent.ID)) || above.slice(0, 1)

/** The form of a tree's node: where it stands, how it is saved, and how it goes. Its kind adds what it says of itself. */
export function useNodeForm<Values extends object>(at: OpenNode, kind: NodeKind<Values>) {
  const { tree, quorlID, own, above } = at
  const root = above[0] ?? own!
  const placeBelow = (node: CategoryTreeNode | undefined): Place => {
    const parent = node && tree.getSearchInputValue(node.ID)
    return { parent: parent ? [parent] : [] }
  }
  // It can't stand below itself.
  const places = { [Number(quorlID)]: filterTree(root, node => !sameId(node.ID, own?.ID)) }

  const form = useForm<Values & Place>({ ...placeBelow(above.at(-1)), ...kind.valuesOf(own) }, values =>
    kind.fields(values, {
      name: 'parent',
      type: 'tree',
      hint: lang.t('Leave this empty for the top level.', 'tasks'),
      tree: treeQuestions(() => places),
      quorlID,
    }),
  )
  leaveGuard.arm({ isUnsaved: () => form.changed, words: unsavedWords })

  const knownNode = (path: CategoryTreeNode[]): Known<Values & Place> => {
    const node = path.at(-1)
    return {
      values: { ...placeBelow(path.at(-2)), ...kind.valuesOf(node) },
      editVersion: (node?.editVersion as Id | undefined) ?? 0,
    }
  }
  const others = useOthers<Values & Place>(form, {
    async read() {
      await tree.fresh?.()
      return knownNode(tree.getPath(own!.ID) ?? [])
    },
    topics: () => kind.topics ?? [],
  })
  if (own) others.known.value = knownNode([...above, own])

  async function save() {
    let sent: Partial<Values & Place> = {}
    const send = () => {
      sent = { ...form.values }
      const { parent, ...values } = form.values
      const { path, body } = kind.request(values as Values, parent[0]?.ID ?? root.ID)
      return ajax(path).change<Answer & { editVersion?: Id }>({
        ...body,
        editVersion: others.known.value?.editVersion,
      })
    }
    const saved = await form.submit(() => others.sendAfterOthers(send))
    if (!saved) return
    // Whoever goes on before the tree has come again isn't asked about her own change.
    if (saved.editVersion) others.known.value = { values: sent, editVersion: saved.editVersion }
    at.saved()
  }

  const { busy: changing, run } = useBusy()
  const remove = () =>
    run(async () => {
      const { recursive, ...question } = kind.question()
      const choice = await confirmModal.ask({
        ...question,
        buttons: [
          { id: 'cancel', text: lang.t('Cancel', 'tasks') },
          ...(recursive && own?.children?.length
            ? [{ id: 'deleteRecursive' as const, text: recursive, kind: 'danger' as const }]
            : []),
          { id: 'delete', text: lang.t('Delete', 'tasks'), kind: 'danger' },
        ],
      })
      if (choice !== 'delete' && choice !== 'deleteRecursive') return
      await kind.remove(choice === 'deleteRecursive')
      form.settle()
      at.deleted()
    })

  return {
    at,
    form,
    others,
    save,
    busy: form.busy,
    isChanged: () => form.changed,
    remove,
    /** For what else is changed at once, one thing at a time. */
    run,
    changing,
  }
}

export type NodeForm = Omit<ReturnType<typeof useNodeForm<AnyValues>>, 'form'> & { form: Form }
