import { profileScope } from '@/account/editableProfile.ts'
import { people } from '@/core/people/people.ts'
import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { quorls, type QuorlRecord } from '@/core/org/quorls.ts'
import { membership } from '@/core/people/membership.ts'
import { user } from '@/core/session/user.ts'
import { hasValue, includesId, sameId } from '@/core/text.ts'
import { useForm } from '@/ui/forms/useForm.ts'
import { recipientsSearch } from '@/ui/search/recipientsSearch.ts'
import type { ProfileAnswer } from '@api/account/account.ts'
import type { Flag, Id } from '@api/common.ts'
import type { LoadedProfile } from './loadProfile.ts'
import { currentGroups, otherHotels } from './otherHotels.ts'
import type { ProfileContext } from './personFields.ts'
import { profileFields } from './profileFields.ts'
import { activeHotels, emptyProfile, fromServer, type ProfileValues } from './profileValues.ts'
import { groupItem } from './suggestGroups.ts'

/**
 * Returns which fields can't be edited: the current hotel (`quorl`) may hide them from administrators, and the user's
 * home hotel may lock them, because another system manages them.
 */
function fieldRestrictions(quorl: QuorlRecord, home: Partial<QuorlRecord>, isOwn: boolean) {
  const { showForAdmins, ...hiddenFields } = quorl.hideProfileInfos ?? {}
  const seesAllFields = isOwn || hasValue(showForAdmins)
  const isHidden = (field: string) => !seesAllFields && hasValue(hiddenFields[field])
  const isEmailHidden = isHidden('hideEmail')

  const lockedFields = home.userProfileRestrictions?.lockedProfileFields ?? {}
  function isClosed(field: string): boolean {
    if (field === 'email' && isEmailHidden) return true
    return isHidden(field) || hasValue(lockedFields[field])
  }
  return { isEmailHidden, isClosed }
}

/**
 * Whether a new user is external: `never`, `always` or `possible`. It depends on the kinds of users that administrators
 * of the hotel may register.
 */
function externalRule(isAdmin: boolean, actions: Record<string, Flag> = {}): ProfileContext['external'] {
  // Without a setting, an action is allowed.
  const isForbidden = (action: string) => action in actions && !hasValue(actions[action])
  if (!isAdmin || isForbidden('canCreateExternalUser') || isForbidden('createExternalUser')) return 'never'
  return isForbidden('createInternalUser') ? 'always' : 'possible'
}

/**
 * Returns the IDs of the user's groups. Leaves out those of hotels in which they no longer work, since groups still list
 * former members.
 */
function activeGroupIDsOf(groupIDs: Id[], answer: ProfileAnswer | undefined): Id[] {
  const leftHotels = answer?.user2quorls.filter(({ isActivated }) => isActivated === '0') ?? []
  const hasLeft = (quorlID: Id | undefined) => leftHotels.some(hotel => sameId(hotel.quorlID, quorlID))
  return groupIDs.filter(groupID => !hasLeft(quorls.getGroup(groupID)?.quorlID))
}

const isNameInDirectory = (name: string) =>
  quorls.getArray().some(({ users }) => Object.values(users).some(member => member.name === name))

/** The hotels in which the picture can be shown. A new user works only in `quorl`. */
function placesOf(answer: ProfileAnswer | undefined, quorl: QuorlRecord): ProfileContext['places'] {
  const hotelIDs = answer ? activeHotels(answer).map(hotel => hotel.quorlID) : [quorl.ID]
  // Leave out hotels that the signed-in user doesn't know.
  const knownHotelIDs = hotelIDs.filter(ID => quorls.get()?.[ID])
  return knownHotelIDs.map(ID => ({ value: String(ID), label: quorls.getName(ID) || quorl.name }))
}

/** Initial values for a new user, if they differ from an empty profile. */
function newUserValues(quorl: QuorlRecord, external: ProfileContext['external']): Partial<ProfileValues> {
  const emailRule = quorl.quorlEmailSettings as { hideEmail?: Flag } | undefined
  return {
    showImage: [String(quorl.ID)],
    hideEmail: hasValue(emailRule?.hideEmail),
    isExternal: external === 'always',
  }
}

/**
 * The profile form, with everything that depends on the edited and the signed-in user. New users are registered in
 * `quorlID`, or in the current hotel.
 */
export function useProfile(userID: string | undefined, loaded: LoadedProfile, suggestBy: string, quorlID?: Id) {
  const { answer, connections } = loaded
  const isNew = !userID
  const isOwn = people.isUser(userID ?? '')
  const quorl = quorls.get()![quorlID ?? ''] ?? quorls.get()![currentGlobals.value!.ID]!
  const isAdmin = quorlID ? membership.getUserIsAdmin(user.get()!, quorlID) : Boolean(user.get()?.isAdmin)
  const home = isNew ? quorl : people.getUserHomeQuorl(userID)
  const isFromHere = isNew || sameId(home.ID, quorl.ID)
  const scopeOfNewUser = isAdmin ? 'all' : undefined
  const scope = isNew ? scopeOfNewUser : profileScope(userID)

  const groups = Object.values(quorl.groups).filter(group => Number(group.isPublic) === 1)
  const groupIDs = isNew ? [] : quorls.getUser2Groups(userID)
  const activeGroupIDs = activeGroupIDsOf(groupIDs, answer)
  // Administrators can add their own users to other hotels. For users of other hotels, they must be administrators
  // there, too.
  const networks = otherHotels(connections, activeGroupIDs).filter(
    ({ quorlID }) => isFromHere || membership.getUserIsAdmin(user.get()!, quorlID),
  )
  const connected = currentGroups(networks, activeGroupIDs)

  const worksHere = isNew || quorls.isUserInQuorl(userID, quorl.ID)
  const mayChangeGroups = worksHere && membership.getUserIsAdmin(user.get()!, quorl)
  const isSupportStaff = hasValue(answer?.user.support)
  const isEditedUserAdmin = !isNew && membership.getUserIsAdmin({ ID: userID }, quorl)
  const needsGroup = isAdmin && !isSupportStaff && !isEditedUserAdmin
  const external = externalRule(isAdmin && !isOwn, quorl.userProfileRestrictions?.actions)
  const { isEmailHidden, isClosed } = fieldRestrictions(quorl, home, isOwn || isNew)

  const context: ProfileContext = {
    isNew,
    // Not after saving: then the directory contains the new user.
    isNameTaken: name => isNew && form.changed && isNameInDirectory(name),
    scope: scope ?? 'place',
    isFromHere,
    isClosed,
    suggestBy,
    networks,
    external,
    storedEmail: answer?.user.email ?? '',
    languages: loaded.languages,
    hasPersonnelNumber: hasValue(quorl.personnelNumberActive),
    groups: mayChangeGroups
      ? {
          all: groups,
          api: recipientsSearch.get({ quorlID: quorl.ID, users: false, groupsWithoutUsers: true }),
          required: needsGroup,
        }
      : undefined,
    products: quorl.products,
    places: placesOf(answer, quorl),
    policies: loaded.policies,
  }
  const initial: ProfileValues = {
    ...emptyProfile(),
    ...(answer ? fromServer(answer, quorl.ID, home.timezone) : newUserValues(quorl, external)),
    locale: loaded.locale,
    groups: groups.filter(group => includesId(groupIDs, group.ID)).map(groupItem),
    connected,
  }
  const form = useForm(initial, values => profileFields(values, context))
  return { form, initial, context, scope, quorl, isAdmin, connected, isEmailHidden }
}
