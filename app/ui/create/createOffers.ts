import { quorls } from '@/core/house/quorls.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { choose } from '@/ui/dialogs/choose.ts'
import type { Id } from '@api/common.ts'
import { shallowReactive } from 'vue'
import { openDialog } from '../dialogs/dialogs.ts'

/** A kind of entry that somebody may write. */
export interface CreateOffer {
  /** Already translated, such as "Repair order". */
  text: string
  /** For getIcon. */
  icon: string
  /** By which other screens ask for one, such as "create_handover". */
  intent?: string
  /** Where she may. */
  quorlIDs: Id[]
  /** The address of its empty form. */
  url: (quorlID: Id) => string
}

/** Everything that can be written, for the start page: whoever has a kind of entry adds what it offers. */
export const createOffers = shallowReactive<(() => CreateOffer[])[]>([])

const inSight = 8

/** One of them: that of what is shown, where it is among them. Asked only where there is a choice. */
export async function chooseQuorl(quorlIDs: Id[], shown?: Id): Promise<Id | undefined> {
  const own = quorlIDs.find(ID => sameId(ID, shown))
  if (own !== undefined || quorlIDs.length < 2) return own ?? quorlIDs[0]
  const headline = lang.t('Where?', 'home')
  const places = quorlIDs.map(ID => ({ ID, name: quorls.getName(ID) }))
  if (places.length <= inSight) {
    return choose(
      headline,
      places.map(({ ID, name }) => ({ value: ID, text: name })),
    )
  }
  const { quorlSearch } = await import('../search/searches.ts')
  const settings = { api: quorlSearch.get(places), items: [], max: 1, headline }
  const chosen = await openDialog(() => import('../search/PickSheet.vue'), settings).result.catch(() => [])
  return chosen[0]?.ID ?? undefined
}

/** The address of the form for what somebody wants to write; nothing when she thought better of it. */
export async function chooseForm(offers: CreateOffer[], shown?: Id): Promise<string | undefined> {
  const offer =
    offers.length < 2
      ? offers[0]
      : await choose(
          lang.t('What is it about?', 'home'),
          offers.map(value => ({ value, text: value.text, icon: value.icon })),
        )
  const quorlID = offer && (await chooseQuorl(offer.quorlIDs, shown))
  return quorlID === undefined ? undefined : offer!.url(quorlID)
}
