/** Why a typed text gives no number, in a sentence for the user. */
export class Unread extends Error {}
