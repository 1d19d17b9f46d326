import { quorls } from '@/core/house/quorls.ts'
import { lang } from '@/i18n/lang.ts'
import { choose } from '@/ui/choose.ts'
import type { Id } from '@api/common.ts'
import { shallowReactive } from 'vue'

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

/** One of them; asked only where there is a choice. */
export async function chooseQuorl(quorlIDs: Id[]): Promise<Id | undefined> {
  if (quorlIDs.length < 2) return quorlIDs[0]
  return choose(
    lang.t('Where?', 'home'),
    quorlIDs.map(value => ({ value, text: quorls.getName(value) })),
  )
}

/** The address of the form for what somebody wants to write; nothing when she thought better of it. */
export async function chooseForm(offers: CreateOffer[]): Promise<string | undefined> {
  const offer =
    offers.length < 2
      ? offers[0]
      : await choose(
          lang.t('What is it about?', 'home'),
          offers.map(value => ({ value, text: value.text, icon: value.icon })),
        )
  const quorlID = offer && (await chooseQuorl(offer.quorlIDs))
  return quorlID === undefined ? undefined : offer!.url(quorlID)
}
