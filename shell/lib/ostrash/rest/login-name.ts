/** By what a user signs in. Not everybody has a name. */
export const loginName = ({ email, name }: Record<string, unknown>) => name || email;
