import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { requireRight, type Action } from '../../core/org/rights.ts'
import { addNode, findNode, nodesBelow, invalidateTree, type TreeName, type TreeNode } from '../../core/org/trees.ts'
import { HttpError } from '../../core/httpError.ts'
import { unixNow } from '../../core/time/time.ts'
import { editVersion, recordChange, recordEdit } from '../editing/edits.ts'

export interface EditedTree {
  tree: TreeName
  /** Returns the right that a user needs to edit the hotel's tree. */
  right: (quorlID: number) => [module: string, action: Action]
  errors: Record<'missing' | 'otherQuorl' | 'belowItself' | 'first', () => HttpError>
  /** Updates what depends on the tree. Called after each change, in the same transaction. */
  onChange?: (quorlID: number) => void
}

export const categoryErrors: EditedTree['errors'] = {
  missing: () => new HttpError(404, 'This category no longer exists'),
  otherQuorl: () => new HttpError(400, 'This can’t be moved to another hotel.'),
  belowItself: () => new HttpError(400, 'A category can’t be inside itself'),
  first: () => new HttpError(400, 'The main category can’t be changed'),
}

/** Lets users add, rename, move and delete the nodes of a tree. */
export function treeEditRoutes(app: FastifyInstance, { tree, right, errors, onChange }: EditedTree) {
  const { db } = app

  /** Returns the node, or throws: it may have been deleted since the form was opened. */
  function requireExisting(ID: unknown): TreeNode {
    const node = findNode(db, tree, ID)
    if (!node) throw errors.missing()
    return node
  }

  /** Returns the node, or throws if the user may not change it. */
  function requireNode(request: FastifyRequest, ID: unknown): TreeNode {
    const node = requireExisting(ID)
    requireRight(request, node.quorlID, ...right(node.quorlID))
    return node
  }

  /** Runs `work` in a transaction, and updates what depends on the tree of the hotel. */
  function change(quorlID: number, work: () => void): Answer {
    db.transaction(() => {
      work()
      onChange?.(quorlID)
      invalidateTree(app, tree, [quorlID])
    })
    return { success: true }
  }

  /** Throws if a node can't be moved below this parent. */
  function requireValidParent(node: TreeNode, parentID: number | null) {
    if (requireExisting(parentID).quorlID !== node.quorlID) throw errors.otherQuorl()
    if (nodesBelow(db, node.ID).includes(parentID!)) throw errors.belowItself()
  }

  /** Returns the parent of a node after saving. The root of a hotel has none. */
  function parentFor(node: TreeNode | undefined, requestedID: Id | null | undefined): number | null {
    const isRoot = node?.parentID === null
    if (isRoot) return null
    // Without a requested parent, the node stays where it is.
    return Number(requestedID) || (node?.parentID ?? null)
  }

  /** Stores the changes of a node. Call this inside a transaction. */
  function updateNode(request: FastifyRequest, node: TreeNode, name: string, parentID: number | null, fields: object) {
    // Check for edit conflicts first. If the parent was deleted meanwhile, the user would otherwise get an error about a
    // field that they haven't changed.
    recordEdit(request, { kind: 'treeNode', ID: node.ID })
    const changes: { fields: string; name?: string; parentID?: number | null } = { fields: JSON.stringify(fields) }
    // Only set name and parent if they have changed: each time, the search reads all entries of the node again.
    if (name !== node.name) changes.name = name
    if (parentID !== node.parentID) {
      requireValidParent(node, parentID)
      changes.parentID = parentID
    }
    db.update('treeNodes', node.ID, changes)
  }

  /**
   * Creates a node, or changes the one with this `ID`. `fieldsOf` returns all fields of the node, based on the previous
   * ones.
   */
  function save(
    request: FastifyRequest,
    sent: { ID?: Id; parentID?: Id | null; name: string },
    fieldsOf: (quorlID: number, previous: Record<string, unknown>) => object,
  ): Answer & { editVersion?: number } {
    const name = sent.name.replace(/\s+/g, ' ').trim()
    if (!name) throw new HttpError(400, 'Please enter name')
    const node = sent.ID === undefined ? undefined : requireNode(request, sent.ID)
    const { quorlID } = node ?? requireNode(request, sent.parentID)
    const parentID = parentFor(node, sent.parentID)
    const fields = fieldsOf(quorlID, JSON.parse(node?.fields ?? '{}'))
    if (!node) {
      return change(quorlID, () => {
        addNode(db, { tree, quorlID, parentID, name, fields, createTime: unixNow() })
      })
    }
    const response = change(quorlID, () => updateNode(request, node, name, parentID, fields))
    return { ...response, editVersion: editVersion(db, { kind: 'treeNode', ID: node.ID }) }
  }

  /**
   * Deletes a node. The nodes below are deleted, too, if `recursive` is set. Otherwise they move up. `moveEntriesUp`
   * moves the entries of all deleted nodes to the parent.
   */
  function remove(
    request: FastifyRequest,
    ID: Id,
    recursive: boolean,
    moveEntriesUp: (parentID: number, deletedIDs: number[], quorlID: number) => void,
  ): Answer {
    const node = requireNode(request, ID)
    const { parentID, quorlID } = node
    if (parentID === null) throw errors.first()
    return change(quorlID, () => {
      const deletedIDs = recursive ? nodesBelow(db, node.ID) : [node.ID]
      moveEntriesUp(parentID, deletedIDs, quorlID)
      if (!recursive) {
        const movedNodes = db.all<{ ID: number }>(
          'UPDATE treeNodes SET parentID = ? WHERE parentID = ? RETURNING ID',
          parentID,
          node.ID,
        )
        for (const { ID } of movedNodes) recordChange(request, { kind: 'treeNode', ID })
      }
      // The nodes that are still below this one are deleted with it.
      db.run('DELETE FROM treeNodes WHERE ID = ?', node.ID)
    })
  }

  return { open: requireNode, change, save, remove }
}
