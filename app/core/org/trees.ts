import { lang } from '@/i18n/lang.ts'
import type { Answer, Id } from '@api/common.ts'
import type { CategoryTreeNode, TemplateCategoryTrees, TemplateKind } from '@api/org/trees.ts'
import { cachedResource, type CachedResource } from '../requests/cachedResource.ts'
import { includesId } from '../text.ts'

/** The root node of each hotel's tree, by hotel ID. */
export type Tree = Record<string, CategoryTreeNode>

/** A selected node, as inputs store it. `name` is its whole path, `shortName` its own name. */
export interface SelectedNode {
  type: 'category'
  ID: Id
  name: string
  shortName: string
  /** The hotel that the tree belongs to. */
  quorlID?: Id
}

type Paths = Map<string, CategoryTreeNode[]>

const knownPaths = new WeakMap<Tree, Paths>()

/** Returns the path from the root to each node, by node ID. Cached per tree, since lists need it for every row. */
function pathsOf(tree: Tree): Paths {
  const cachedPaths = knownPaths.get(tree)
  if (cachedPaths) return cachedPaths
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

/** Functions of a tree that pickers use. A tree that needs no loading has none of them. */
interface TreeSource {
  /** Title of the picker. */
  title?: () => string
  hasFailed?: () => boolean
  /** Loads the tree. After an error, it can be called again. */
  ready?: () => Promise<unknown>
  /** Reloads the tree. Rejects if that fails. */
  fresh?: () => Promise<unknown>
}

/** Creates the functions that all trees have, to look up nodes. `read` returns the tree, as far as it is loaded. */
export function createTree(read: () => Tree | undefined, source: TreeSource = {}) {
  const roots = () => Object.values(read() ?? {})
  const tree = {
    ...source,
    isKnown: () => read() !== undefined,
    /** Returns the root node of a hotel. */
    get: (quorlID: Id) => read()?.[parseInt(String(quorlID), 10)],
    getAll: roots,
    find: (id: Id) => tree.getPath(id)?.at(-1),
    getPath(id: Id) {
      const currentTree = read()
      return currentTree && pathsOf(currentTree).get(String(id))
    },
    /** Returns the path to a node without the root, such as "Sanitary > Taps". */
    getPathText(id: Id) {
      const path = tree.getPath(id) ?? []
      const nodesBelowRoot = path.filter(node => Number(node.level) !== 1)
      return nodesBelowRoot.map(node => node.name).join(' > ')
    },
    getSearchInputValue(id: Id): SelectedNode | undefined {
      const name = tree.getPathText(id)
      const node = tree.find(id)
      if (!name || !node) return undefined
      const quorlID = tree.getPath(id)?.[0]?.quorlID
      return { type: 'category', ID: node.ID, name, shortName: node.name, quorlID }
    },
    /**
     * Like `getSearchInputValue()`, for forms. If this device doesn't know the node (yet), it returns a placeholder, so
     * that saving the form doesn't change the selection. The root counts as no selection.
     */
    getFormItem(id: Id | undefined, name = lang.t('Unknown', 'tasks')): SelectedNode | undefined {
      if (!id || !Number(id)) return undefined
      const isRoot = Number(tree.find(id)?.level) === 1
      if (isRoot) return undefined
      return tree.getSearchInputValue(id) ?? { type: 'category', ID: id, name, shortName: name }
    },
  }
  return tree
}

export type CategoryTree = ReturnType<typeof createTree>

/** A tree that is loaded on first use. */
export function createLoadedTree(resource: CachedResource<Tree>, title?: () => string) {
  const { ready, fresh, refresh } = resource
  const tree = createTree(() => resource.value, { title, hasFailed: () => resource.failed })
  return {
    ...tree,
    ready,
    /** Like `ready()`, but reloads the tree if this node is missing in it. */
    readyWith: (id: Id = 0) => resource.readyWith(() => !Number(id) || tree.find(id)),
    fresh,
    refresh,
  }
}

const sharedTree = <Field extends string>(path: string, staleName: string, field: Field, title: () => string) =>
  createLoadedTree(
    cachedResource(path, staleName, (response: Answer & { [key in Field]?: Tree }) => response[field] ?? {}),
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
const taskTree = cachedResource('tasks2/categories', 'taskCategories', (response: TaskCategoriesAnswer) => response)

export const taskCategories = {
  ...createTree(() => taskTree.value?.categories, {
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
  /** Returns the template of the category, or of the nearest category above that has one. */
  findDefaultTemplateID: (id: Id): Id | false =>
    (handbookTree.getPath(id)?.findLast(node => node.defaultTemplateID)?.defaultTemplateID as Id) ?? false,
}

const templateTrees = cachedResource(
  'templateCategories/get',
  'templateCategories',
  (response: Partial<TemplateCategoryTrees>) => response,
)

/**
 * The trees of template categories, one for each kind of entry. With `hideReadOnly`, `get` leaves out the categories in
 * which the user can't post.
 */
export const templateCategories = {
  of: (kind: TemplateKind) =>
    createTree(() => templateTrees.value && (templateTrees.value[kind] ?? {}), {
      hasFailed: () => templateTrees.failed,
      ready: templateTrees.ready,
      fresh: templateTrees.fresh,
    }),
  get(quorlID: Id, kind: TemplateKind, hideReadOnly = false): CategoryTreeNode | undefined {
    const root = templateCategories.of(kind).get(quorlID)
    if (!root || !hideReadOnly) return root
    const readOnlyIDs = templateTrees.value?.readOnly ?? []
    const canPostIn = (node: CategoryTreeNode) => !includesId(readOnlyIDs, node.ID)
    return canPostIn(root) ? filterTree(root, canPostIn) : undefined
  },
  ready: templateTrees.ready,
}
