import { stavoraIntent, type IntentInfos } from '@/core/pages/stavoraIntent.ts'
import { includesId } from '@/core/text.ts'
import { filePicker } from '@/device/filePicker.ts'
import { queuedFile } from '@/entries/uploads/photoForForm.ts'
import { lang } from '@/i18n/lang.ts'
import { chooseOption } from '@/ui/dialogs/chooseOption.ts'
import { createOffers, type CreateOffer } from '@/ui/create/createOffers.ts'
import type { Id } from '@api/common.ts'

const commonIntents = ['create_repair', 'create_guest', 'create_task', 'create_walk', 'create_inspection']
/** Position in the list. Kinds that aren't common come last. */
function rankOf({ intent }: CreateOffer): number {
  const index = commonIntents.indexOf(intent!)
  return index >= 0 ? index : commonIntents.length
}

/** Returns the entries that the user may create about a location, the most common kinds first. */
export function createOffersFor(quorlID: Id): CreateOffer[] {
  const allOffers = createOffers.flatMap(getOffers => getOffers())
  const offersHere = allOffers.filter(({ intent, quorlIDs }) => intent && includesId(quorlIDs, quorlID))
  return offersHere.sort((a, b) => rankOf(a) - rankOf(b))
}

/**
 * Lets the user report something at a location: takes a photo if the device has a camera, and asks for the kind of
 * entry. Then the form opens with the photo and the location.
 */
export async function reportFrom(place: IntentInfos & { quorlID: Id }) {
  const [picture] = filePicker.hasCamera ? await filePicker.get('camera').catch(() => []) : []
  const offer = await chooseOption<CreateOffer>(
    lang.t('What is it about?', 'home'),
    createOffersFor(place.quorlID).map(value => ({ value, text: value.text, icon: value.icon })),
  )
  if (!offer) return
  if (picture) queuedFile.put(picture)
  stavoraIntent.handle(stavoraIntent.create(offer.intent!, place))
}
