import { profileScope } from '@/account/editableProfile.ts'
import { people } from '@/core/people/people.ts'
import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { quorls, type QuorlRecord } from '@/core/org/quorls.ts'
import { membership } from '@/core/people/membership.ts'
import { user } from '@/core/session/user.ts'
import { hasValue, sameId } from '@/core/text.ts'
import { useForm } from '@/ui/forms/useForm.ts'
import { recipientsSearch } from '@/ui/search/recipientsSearch.ts'
import type { Flag, Id } from '@api/common.ts'
import type { LoadedProfile } from './loadProfile.ts'
import { currentGroups, otherHotels } from './otherHotels.ts'
import type { ProfileContext } from './personFields.ts'
import { profileFields } from './profileFields.ts'
import { activeHotels, emptyProfile, fromServer, type ProfileValues } from './profileValues.ts'
import { groupItem } from './suggestGroups.ts'

function fieldRestrictions(quorl: QuorlRecord, home: Partial<QuorlRecord>, isOwn: boolean) {
  const { showForAdmins, ...hidden } = quorl.hideProfileInfos ?? {}
  const isHidden = (field: string) => !isOwn && !hasValue(showForAdmins) && hasValue(hidden[field])
  const isEmailHidden = isHidden('hideEmail')
  const locked = home.userProfileRestrictions?.lockedProfileFields ?? {}
  const isClosed = (field: string) => isHidden(field) || hasValue(locked[field]) || (field === 'email' && isEmailHidden)
  return { isEmailHidden, isClosed }
}

/**
 * Whether a new user is external: `never`, `always` or `possible`. It depends on the kinds of users that administrators
 * of the hotel may register.
 */
function externalRule(isAdmin: boolean, actions: Record<string, Flag> = {}): ProfileContext['external'] {
  const isOff = (action: string) => action in actions && !hasValue(actions[action])
  if (!isAdmin || isOff('canCreateExternalUser') || isOff('createExternalUser')) return 'never'
  return isOff('createInternalUser') ? 'always' : 'possible'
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
  const scope = isNew ? (isAdmin ? 'all' : undefined) : profileScope(userID)

  const groupIDs = isNew ? [] : quorls.getUser2Groups(userID)
  const groups = Object.values(quorl.groups).filter(group => Number(group.isPublic) === 1)
  // Administrators can add their own users to other hotels. For users of other hotels, they must be administrators
  // there, too.
  const isFromHere = isNew || sameId(home.ID, quorl.ID)
  // Leave out groups of hotels in which the user no longer works, since groups still list former members.
  const leftHotels = answer?.user2quorls.filter(({ isActivated }) => isActivated === '0') ?? []
  const activeGroupIDs = groupIDs.filter(
    id => !leftHotels.some(({ quorlID }) => sameId(quorlID, quorls.getGroup(id)?.quorlID)),
  )
  const networks = otherHotels(connections, activeGroupIDs).filter(
    ({ quorlID }) => isFromHere || membership.getUserIsAdmin(user.get()!, quorlID),
  )
  const connected = currentGroups(networks, activeGroupIDs)

  const hotelIDs = answer ? activeHotels(answer).map(place => place.quorlID) : [quorl.ID]
  const worksHere = isNew || quorls.isUserInQuorl(userID, quorl.ID)
  // Support staff and administrators need no group.
  const needsGroup =
    isAdmin && !hasValue(answer?.user.support) && (isNew || !membership.getUserIsAdmin({ ID: userID }, quorl))
  const hasGroups = worksHere && membership.getUserIsAdmin(user.get()!, quorl)
  const external = externalRule(isAdmin && !isOwn, quorl.userProfileRestrictions?.actions)
  const emailRule = quorl.quorlEmailSettings as { hideEmail?: Flag } | undefined
  const { isEmailHidden, isClosed } = fieldRestrictions(quorl, home, isOwn || isNew)

  const context: ProfileContext = {
    isNew,
    // Not after saving: then the directory contains the new user.
    isNameTaken: name =>
      isNew &&
      form.changed &&
      quorls.getArray().some(({ users }) => Object.values(users).some(member => member.name === name)),
    scope: scope ?? 'place',
    isFromHere,
    isClosed,
    suggestBy,
    networks,
    external,
    storedEmail: answer?.user.email ?? '',
    languages: loaded.languages,
    hasPersonnelNumber: hasValue(quorl.personnelNumberActive),
    groups: hasGroups
      ? {
          all: groups,
          api: recipientsSearch.get({ quorlID: quorl.ID, users: false, groupsWithoutUsers: true }),
          required: needsGroup,
        }
      : undefined,
    products: quorl.products,
    places: hotelIDs
      .filter(id => quorls.get()?.[id])
      .map(id => ({ value: String(id), label: quorls.getName(id) || quorl.name })),
    policies: loaded.policies,
  }
  const initial: ProfileValues = {
    ...emptyProfile(),
    ...(answer && fromServer(answer, quorl.ID, home.timezone)),
    ...(isNew && {
      showImage: [String(quorl.ID)],
      hideEmail: hasValue(emailRule?.hideEmail),
      isExternal: external === 'always',
    }),
    locale: loaded.locale,
    groups: groups.filter(group => groupIDs.some(id => sameId(id, group.ID))).map(groupItem),
    connected,
  }
  const form = useForm(initial, values => profileFields(values, context))
  return { form, initial, context, scope, quorl, isAdmin, connected, isEmailHidden }
}
