/** Why a request is not served, in the words and with the number that its sender gets. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

export const notFound = () => new Refusal(404, "There is nothing at this address.");
