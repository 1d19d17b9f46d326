import { ajax } from '@/core/requests/ajax.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs/dialogs.ts'
import type { TippEntry, TippListAnswer, TippListRequest } from '@api/entries/activities.ts'
import type { Answer, Id } from '@api/common.ts'
import { onScopeDispose } from 'vue'

let open: DialogHandle<boolean> | undefined

/** Marks a tip as read. Errors are ignored: the tip is just offered again. */
export const noticeTipp = (itemID: Id) =>
  ajax('tipps/noticed')
    .post<Answer>({ itemID })
    .catch(() => undefined)

/** Shows a tip or product update, unless another one is open. Returns whether the user has confirmed it. */
export async function showTippDetailModal(tippID: Id): Promise<boolean> {
  if (open) return false
  open = openDialog(() => import('./TippDetail.vue'), { tippID })
  const noticed = await open.result.catch(() => false)
  open = undefined
  if (noticed) void noticeTipp(tippID)
  return noticed
}

/** Whether the app opens this entry automatically. */
export const isUrgent = ({ important, viewTime }: TippEntry) => important && !viewTime

/** On the start page, opens an important product update automatically, until the user has seen it. */
export async function showImportantUpdate() {
  let isLeft = false
  onScopeDispose(() => {
    isLeft = true
    open?.dismiss()
  })
  const request: TippListRequest = { onlyUnignored: true, onlyStillValid: true, type: 'update', availableFor: 'app' }
  const answer = await ajax('tipps/getList', { quiet: true })
    .post<TippListAnswer>(request)
    .catch(() => undefined)
  const latest = answer?.items?.[0]
  if (!isLeft && latest && isUrgent(latest)) await showTippDetailModal(latest.ID)
}
