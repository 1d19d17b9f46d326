import { ajax } from '@/core/ajax.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { TippListAnswer, TippListRequest } from '@api/activities.ts'
import type { Answer, Id } from '@api/common.ts'
import { defineAsyncComponent } from 'vue'

const TippDetail = defineAsyncComponent(() => import('./TippDetail.vue'))

let isOpen = false

/** Shows one tip or product update; one at a time. Tells whether it was noticed. */
export async function showTippDetailModal(tippID: Id): Promise<boolean> {
  if (isOpen) return false
  isOpen = true
  const noticed = await openDialog<boolean>(TippDetail, { tippID }).result.catch(() => false)
  isOpen = false
  if (noticed) {
    ajax('tipps/noticed')
      .post<Answer>({ itemID: tippID })
      .catch(() => undefined)
  }
  return noticed
}

/** An important update of the product opens by itself, until it was seen. */
export async function showImportantUpdate() {
  const request: TippListRequest = { onlyUnignored: true, onlyStillValid: true, type: 'update', availableFor: 'app' }
  const answer = await ajax('tipps/getList')
    .post<TippListAnswer>(request, false)
    .catch(() => undefined)
  const latest = answer?.items?.[0]
  if (latest?.important && !latest.viewTime) await showTippDetailModal(latest.ID)
}
