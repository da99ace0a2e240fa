// The name of errors whose text the backend wrote for the user.
export const REFUSAL = 'Refusal'
