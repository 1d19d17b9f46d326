import { stavoraIntent, type IntentInfos } from '@/core/pages/stavoraIntent.ts'
import { sameId } from '@/core/text.ts'
import { filePicker } from '@/device/filePicker.ts'
import { queuedFile } from '@/entries/uploads/photoForForm.ts'
import { lang } from '@/i18n/lang.ts'
import { chooseOption } from '@/ui/dialogs/chooseOption.ts'
import { createOffers, type CreateOffer } from '@/ui/create/createOffers.ts'
import type { Id } from '@api/common.ts'

const commonIntents = ['create_repair', 'create_guest', 'create_task', 'create_walk', 'create_inspection']
const rank = ({ intent }: CreateOffer) => commonIntents.indexOf(intent!) + 1 || commonIntents.length + 1

/** Returns the entries that the user may create about a location, the most common kinds first. */
export const createOffersFor = (quorlID: Id): CreateOffer[] =>
  createOffers
    .flatMap(offer => offer())
    .filter(({ intent, quorlIDs }) => intent && quorlIDs.some(ID => sameId(ID, quorlID)))
    .sort((a, b) => rank(a) - rank(b))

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
