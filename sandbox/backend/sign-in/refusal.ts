/** A refusal of the user pool, by the name of its exception, or of a sign-in function, by its code. */
export class SignInRefusal extends Error {
  constructor(
    readonly code: string,
    message = code,
    readonly status = 400,
  ) {
    super(message);
  }
}

export const notAuthorized = (message: string) => new SignInRefusal('NotAuthorizedException', message);
