import { quorls } from '@/core/org/quorls.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { chooseOption } from '@/ui/dialogs/chooseOption.ts'
import type { Id } from '@api/common.ts'
import { shallowReactive } from 'vue'
import { openDialog } from '../dialogs/dialogs.ts'

/** A kind of entry that the user can create. */
export interface CreateOffer {
  /** The name of the entry in the user's language, such as "Repair order". */
  text: string
  /** Icon name for `getIcon()`. */
  icon: string
  /** Type of the intents with which other pages request such an entry, for example "create_handover". */
  intent?: string
  /** The hotels in which the user can create such an entry. */
  quorlIDs: Id[]
  /** Returns the URL of the empty form. */
  url: (quorlID: Id) => string
}

/** Everything that can be created from the home page. Each module adds its own kinds of entries. */
export const createOffers = shallowReactive<(() => CreateOffer[])[]>([])

const maxButtons = 8

/**
 * Returns the hotel that is currently shown, if it is one of these. Otherwise the user selects one, unless there is
 * only one.
 */
export async function chooseQuorl(quorlIDs: Id[], shown?: Id): Promise<Id | undefined> {
  const shownID = quorlIDs.find(ID => sameId(ID, shown))
  if (shownID !== undefined) return shownID
  if (quorlIDs.length < 2) return quorlIDs[0]

  const headline = lang.t('Where?', 'home')
  const options = quorlIDs.map(ID => ({ ID, name: quorls.getName(ID) }))
  if (options.length <= maxButtons) {
    return chooseOption(
      headline,
      options.map(({ ID, name }) => ({ value: ID, text: name })),
    )
  }
  // For more hotels, open a picker with a search.
  const { quorlSearch } = await import('../search/searches.ts')
  const settings = { api: quorlSearch.get(options), items: [], max: 1, headline }
  const dialog = openDialog(() => import('../search/PickSheet.vue'), settings)
  const [selectedQuorl] = await dialog.result.catch(() => [])
  return selectedQuorl?.ID ?? undefined
}

/** Lets the user select what to create, and returns the address of the form. Returns undefined if the user cancels. */
export async function chooseForm(offers: CreateOffer[], shown?: Id): Promise<string | undefined> {
  const offer = offers.length > 1 ? await chooseOffer(offers) : offers[0]
  if (!offer) return undefined
  const quorlID = await chooseQuorl(offer.quorlIDs, shown)
  return quorlID === undefined ? undefined : offer.url(quorlID)
}

const chooseOffer = (offers: CreateOffer[]) =>
  chooseOption(
    lang.t('What is it about?', 'home'),
    offers.map(offer => ({ value: offer, text: offer.text, icon: offer.icon })),
  )
