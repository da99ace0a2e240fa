// The name of errors whose text the backend wrote for the user.
export const REFUSAL = 'Refusal'

// Rejects what would let somebody else read a store with a password from then on: whoever finds it
// open must not do that.
export const OWNER_WANTED = 'owner-wanted'
