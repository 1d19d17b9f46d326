import { ajax } from '@/core/requests/ajax.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs/dialogs.ts'
import type { TippEntry, TippListAnswer, TippListRequest } from '@api/entries/activities.ts'
import type { Answer, Id } from '@api/common.ts'
import { onScopeDispose } from 'vue'

let open: DialogHandle<boolean> | undefined

/** It isn't offered again. Whoever has put it away needn't hear that this was not kept. */
export const noticeTipp = (itemID: Id) =>
  ajax('tipps/noticed')
    .post<Answer>({ itemID })
    .catch(() => undefined)

/** Shows one tip or product update; one at a time. Tells whether it was noticed. */
export async function showTippDetailModal(tippID: Id): Promise<boolean> {
  if (open) return false
  open = openDialog(() => import('./TippDetail.vue'), { tippID })
  const noticed = await open.result.catch(() => false)
  open = undefined
  if (noticed) void noticeTipp(tippID)
  return noticed
}

/** It opens by itself. */
export const isUrgent = ({ important, viewTime }: TippEntry) => important && !viewTime

/** An important update of the product opens by itself, until it was seen, but over no other screen. */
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
