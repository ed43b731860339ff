import type { Answer, AnswersByAction, Channel, Checked } from '#contracts/bridge';

type Handler<Request, Result> = (request: Request) => Result | Promise<Result>;

type ActionHandlers<Request extends { action: string }, Answers> = {
  [Action in Request['action']]: Handler<
    Extract<Request, { action: Action }>,
    Answers[Action & keyof Answers]
  >;
};

/**
 * A handler gets its request already checked. What it throws, the student reads.
 * Where the answer depends on the action, each action has its own handler.
 */
export type Handlers = {
  [Name in Channel]: [AnswersByAction<Name>] extends [never]
    ? Handler<Checked<Name>, Answer<Name>>
    : ActionHandlers<Extract<Checked<Name>, { action: string }>, AnswersByAction<Name>>;
};
