import { lang } from '@/i18n/lang.ts'
import type { Answer, Id } from '@api/common.ts'
import type { CategoryTreeNode, TemplateCategoryTrees, TemplateKind } from '@api/house/trees.ts'
import { cachedResource, type CachedResource } from '../requests/cachedResource.ts'
import { sameId } from '../text.ts'

/** Quorl id to the root node that the quorl has in the tree. */
export type Tree = Record<string, CategoryTreeNode>

/** A chosen node, as inputs hold it: the names on its way joined, and the node's own. */
export interface ChosenNode {
  type: 'category'
  ID: Id
  name: string
  shortName: string
  /** Whose tree it stands in. */
  quorlID?: Id
}

type Paths = Map<string, CategoryTreeNode[]>

const knownPaths = new WeakMap<Tree, Paths>()

/** Every node's way from the top, by its id. Made once for each tree, since lists ask for every row. */
function pathsOf(tree: Tree): Paths {
  const known = knownPaths.get(tree)
  if (known) return known
  const paths: Paths = new Map()
  function walk(node: CategoryTreeNode, above: CategoryTreeNode[]) {
    const path = [...above, node]
    if (!paths.has(String(node.ID))) paths.set(String(node.ID), path)
    node.children?.forEach(child => walk(child, path))
  }
  Object.values(tree).forEach(root => walk(root, []))
  knownPaths.set(tree, paths)
  return paths
}

export function filterTree(node: CategoryTreeNode, keeps: (node: CategoryTreeNode) => boolean): CategoryTreeNode {
  const children = (node.children ?? []).filter(keeps).map(child => filterTree(child, keeps))
  return { ...node, children }
}

/** What else a picker wants to know of a tree. One that is simply there needs none of it. */
interface TreeSource {
  /** The title of the list in which one chooses from it. */
  title?: () => string
  hasFailed?: () => boolean
  /** Loads it, also once more after a failure. */
  ready?: () => Promise<unknown>
  /** Reads it again, or fails. */
  fresh?: () => Promise<unknown>
}

/** What every tree can be asked. `read` gives the tree as it is known now. */
export function treeQuestions(read: () => Tree | undefined, source: TreeSource = {}) {
  const roots = () => Object.values(read() ?? {})
  const tree = {
    ...source,
    isKnown: () => read() !== undefined,
    /** The root node of a quorl. */
    get: (quorlID: Id) => read()?.[parseInt(String(quorlID), 10)],
    getAll: roots,
    find: (id: Id) => tree.getPath(id)?.at(-1),
    getPath(id: Id) {
      const known = read()
      return known && pathsOf(known).get(String(id))
    },
    /** "Sanitary > Taps": the way to a node without the quorl's root. */
    getPathText: (id: Id) =>
      (tree.getPath(id) ?? [])
        .filter(node => Number(node.level) !== 1)
        .map(node => node.name)
        .join(' > '),
    getSearchInputValue(id: Id): ChosenNode | undefined {
      const name = tree.getPathText(id)
      const node = tree.find(id)
      const quorlID = tree.getPath(id)?.[0]?.quorlID
      return name && node ? { type: 'category', ID: node.ID, name, shortName: node.name, quorlID } : undefined
    },
    /**
     * The same for a form: saving what stands there must not move it, though this device doesn't know the node, or not yet. The
     * quorl itself counts as none.
     */
    getKept(id: Id | undefined, name = lang.t('Unknown', 'tasks')): ChosenNode | undefined {
      if (!id || !Number(id) || Number(tree.find(id)?.level) === 1) return undefined
      return tree.getSearchInputValue(id) ?? { type: 'category', ID: id, name, shortName: name }
    },
  }
  return tree
}

export type TreeQuestions = ReturnType<typeof treeQuestions>

/** A tree that is loaded at first use. */
export function loadedTree(resource: CachedResource<Tree>, title?: () => string) {
  const { ready, fresh, refresh } = resource
  const tree = treeQuestions(() => resource.value, { title, hasFailed: () => resource.failed })
  return {
    ...tree,
    ready,
    /** The same with this node, should one be named. */
    readyWith: (id: Id = 0) => resource.readyWith(() => !Number(id) || tree.find(id)),
    fresh,
    refresh,
  }
}

const sharedTree = <Field extends string>(path: string, staleName: string, field: Field, title: () => string) =>
  loadedTree(
    cachedResource(path, staleName, (answer: Answer & { [key in Field]?: Tree }) => answer[field] ?? {}),
    title,
  )

const typeTitle = () => lang.t('Select type', 'tasks')

export const repairType = sharedTree('repairTypes/get', 'repairTypes', 'types', typeTitle)
export const guestRequestTypes = sharedTree('guestRequestTypes/get', 'guestTypes', 'types', typeTitle)
export const roomLocations = sharedTree('roomLocation/get', 'locations', 'locations', () =>
  lang.t('Select location', 'tasks'),
)

export const assetTypes = sharedTree('assetManagement/getTypes', 'assetTypes', 'assetTypes', typeTitle)

interface TaskCategoriesAnswer extends Answer {
  categories: Tree
  defaultCategories?: Record<string, Id>
}
const taskTree = cachedResource('tasks2/categories', 'taskCategories', (answer: TaskCategoriesAnswer) => answer)

export const taskCategories = {
  ...treeQuestions(() => taskTree.value?.categories, {
    title: () => lang.t('Select list', 'tasks'),
    hasFailed: () => taskTree.failed,
    ready: taskTree.ready,
    fresh: taskTree.fresh,
  }),
  getDefaultCategory: (quorlID: Id) => taskTree.value?.defaultCategories?.[parseInt(String(quorlID), 10)],
}

const handbookTree = sharedTree('handbook/categories', 'handbookCats', 'categories', () =>
  lang.t('Select category', 'mobileApp'),
)

export const handbookCategories = {
  ...handbookTree,
  /** The template of the category or of the nearest one above it that has one. */
  findDefaultTemplateID: (id: Id): Id | false =>
    (handbookTree.getPath(id)?.findLast(node => node.defaultTemplateID)?.defaultTemplateID as Id) ?? false,
}

const templateTrees = cachedResource(
  'templateCategories/get',
  'templateCategories',
  (answer: Partial<TemplateCategoryTrees>) => answer,
)

/** One tree for each kind of entry; those who only read them don't see the categories they may not post in. */
export const templateCategories = {
  of: (kind: TemplateKind) =>
    treeQuestions(() => templateTrees.value && (templateTrees.value[kind] ?? {}), {
      hasFailed: () => templateTrees.failed,
      ready: templateTrees.ready,
      fresh: templateTrees.fresh,
    }),
  get(quorlID: Id, kind: TemplateKind, hideReadOnly = false): CategoryTreeNode | undefined {
    const root = templateCategories.of(kind).get(quorlID)
    const readOnly = templateTrees.value?.readOnly ?? []
    const isOpen = (node: CategoryTreeNode) => !readOnly.some(id => sameId(id, node.ID))
    if (!root || !hideReadOnly) return root
    return isOpen(root) ? filterTree(root, isOpen) : undefined
  },
  ready: templateTrees.ready,
}
