import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { requireRight, type Action } from '../../core/house/rights.ts'
import { addNode, findNode, nodesBelow, treeChanged, type TreeName, type TreeNode } from '../../core/house/trees.ts'
import { Refusal } from '../../core/refusal.ts'
import { unixNow } from '../../core/time/time.ts'
import { editVersion, noteChange, noteEdit } from '../editing/edits.ts'

export interface EditedTree {
  tree: TreeName
  /** What it takes to arrange the tree of this quorl. */
  right: (quorlID: number) => [module: string, action: Action]
  refusals: Record<'missing' | 'otherQuorl' | 'belowItself' | 'first', () => Refusal>
  /** What else has to change with the tree. */
  follow?: (quorlID: number) => void
}

export const categoryRefusals: EditedTree['refusals'] = {
  missing: () => new Refusal(404, 'This category does not exist any more'),
  otherQuorl: () => new Refusal(400, 'This can’t move to another hotel.'),
  belowItself: () => new Refusal(400, 'A category can’t be inside itself'),
  first: () => new Refusal(400, 'The main category can’t be changed'),
}

/** How people arrange a tree: where its nodes stand, what they are called, and what becomes of those below one that goes. */
export function treeEditor(app: FastifyInstance, { tree, right, refusals, follow }: EditedTree) {
  const { db } = app

  /** Somebody else may have deleted it since the form was opened. */
  function find(ID: unknown): TreeNode {
    const node = findNode(db, tree, ID)
    if (!node) throw refusals.missing()
    return node
  }

  /** The node, if this person may change it. */
  function open(request: FastifyRequest, ID: unknown): TreeNode {
    const node = find(ID)
    requireRight(request, node.quorlID, ...right(node.quorlID))
    return node
  }

  function change(quorlID: number, work: () => void): Answer {
    db.transaction(() => {
      work()
      follow?.(quorlID)
      treeChanged(app, tree, [quorlID])
    })
    return { success: true }
  }

  /** Without an `ID` it is a new one. `fieldsOf` gives all that it says of itself, by what it said before. */
  function save(
    request: FastifyRequest,
    sent: { ID?: Id; parentID?: Id | null; name: string },
    fieldsOf: (quorlID: number, former: Record<string, unknown>) => object,
  ): Answer & { editVersion?: number } {
    const name = sent.name.replace(/\s+/g, ' ').trim()
    if (!name) throw new Refusal(400, 'Please enter name')
    const node = sent.ID === undefined ? undefined : open(request, sent.ID)
    const { quorlID } = node ?? open(request, sent.parentID)
    // The first node of a quorl stands below none, and who names no place leaves a node where it is.
    const parentID = node?.parentID === null ? null : Number(sent.parentID) || (node?.parentID ?? null)
    const fields = fieldsOf(quorlID, JSON.parse(node?.fields ?? '{}'))
    const answer = change(quorlID, () => {
      if (!node) return void addNode(db, { tree, quorlID, parentID, name, fields, createTime: unixNow() })
      // First of all, since a place that is gone by now may be the former one, which she hasn't touched.
      noteEdit(request, { kind: 'treeNode', ID: node.ID })
      if (parentID !== node.parentID) {
        if (find(parentID).quorlID !== quorlID) throw refusals.otherQuorl()
        if (nodesBelow(db, node.ID).includes(parentID!)) throw refusals.belowItself()
      }
      // The search reads all entries of a node again when its name or its place is written.
      const moved = { ...(name !== node.name && { name }), ...(parentID !== node.parentID && { parentID }) }
      db.update('treeNodes', node.ID, { fields: JSON.stringify(fields), ...moved })
    })
    return node ? { ...answer, editVersion: editVersion(db, { kind: 'treeNode', ID: node.ID }) } : answer
  }

  /** What stands below it goes too, or moves up. `fileAbove` takes along what is filed under those that are `gone`. */
  function remove(
    request: FastifyRequest,
    ID: Id,
    recursive: boolean,
    fileAbove: (parentID: number, gone: number[], quorlID: number) => void,
  ): Answer {
    const node = open(request, ID)
    const { parentID, quorlID } = node
    if (parentID === null) throw refusals.first()
    return change(quorlID, () => {
      fileAbove(parentID, recursive ? nodesBelow(db, node.ID) : [node.ID], quorlID)
      if (!recursive) {
        const moved = db.all<{ ID: number }>(
          'UPDATE treeNodes SET parentID = ? WHERE parentID = ? RETURNING ID',
          parentID,
          node.ID,
        )
        for (const { ID } of moved) noteChange(request, { kind: 'treeNode', ID })
      }
      db.run('DELETE FROM treeNodes WHERE ID = ?', node.ID)
    })
  }

  return { open, change, save, remove }
}
