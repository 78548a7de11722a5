import { type Context, Hono } from 'hono';
import { demandStrongPassword, hashPassword, isPassword, PasswordTries } from './passwords';
import { type Body, phoneOf, Refusal, readBody, success, textOf } from './reply';
import type { Sessions } from './sessions';
import type { SmsCodes } from './sms_codes';
import { ownProfile, publicProfile, type User, type Users } from './users';

export interface AccountParts {
  users: Users;
  sessions: Sessions;
  smsCodes: SmsCodes;
}

export function accountRoutes({ users, sessions, smsCodes }: AccountParts) {
  const routes = new Hono();
  const passwordTries = new PasswordTries();

  const signedIn = (c: Context): User => {
    const [, token = ''] = (c.req.header('Authorization') ?? '').split(' ');
    const user = users.byId(sessions.userOf(token));
    if (!user) throw new Refusal(4001, '请先登录');
    return user;
  };

  const signIn = (c: Context, { id }: User) =>
    success(c, { ...sessions.start(id), user_profile: ownProfile(users.noteLogin(id)) }, '登录成功');

  routes.post('/user/login', async (c) => {
    const body = await readBody(c);
    switch (textOf(body, 'login_type')) {
      case 'sms-code':
        return withSmsCode(c, body);
      case 'password':
        return withPassword(c, body);
      default:
        throw new Refusal(24, '暂不支持这种登录方式');
    }
  });

  function withSmsCode(c: Context, body: Body) {
    const phone = phoneOf(body);
    const code = textOf(body, 'code');
    if (code === undefined) {
      smsCodes.send(phone);
      return success(c, undefined, '验证码已发送');
    }
    smsCodes.check(phone, code);
    return signIn(c, users.byPhone(phone) ?? users.add(phone));
  }

  /** A number without an account first gets a code; with that code the same request creates the account. */
  async function withPassword(c: Context, body: Body) {
    const phone = phoneOf(body);
    const password = textOf(body, 'password') ?? '';
    const code = textOf(body, 'code');
    const user = users.byPhone(phone);
    if (user) {
      await demandPassword(user, password);
      return signIn(c, user);
    }
    if (code === undefined) {
      smsCodes.send(phone);
      return c.json({ code: 1, msg: '验证码已发送' });
    }
    smsCodes.check(phone, code);
    demandStrongPassword(password);
    const hash = await hashPassword(password);
    if (users.byPhone(phone)) throw new Refusal(20, '该手机号已被使用');
    return signIn(c, users.add(phone, hash));
  }

  async function demandPassword(user: User, password: string) {
    const name = String(user.id);
    passwordTries.demandFew(name);
    passwordTries.addWrong(name); // before the slow check, so that guesses sent at once count too
    if (!user.password || !(await isPassword(password, user.password))) throw new Refusal(22, '密码错误');
    passwordTries.forget(name);
  }

  routes.post('/security/token/refresh', async (c) => {
    const body = await readBody(c);
    return success(c, sessions.refresh(textOf(body, 'refresh_token') ?? ''));
  });

  routes.post('/security/token/revoke', async (c) => {
    sessions.end(textOf(await readBody(c), 'refresh_token') ?? '');
    return success(c);
  });

  routes.get('/user/profile', (c) => success(c, { user_profile: ownProfile(signedIn(c)) }));

  routes.put('/user/profile/update', async (c) => {
    const { id } = signedIn(c);
    users.change(id, await readBody(c));
    return success(c, { user_profile: ownProfile(users.byId(id)!) });
  });

  routes.get('/user/:id/profile', (c) => {
    signedIn(c);
    const user = users.byId(c.req.param('id'));
    if (!user) throw new Refusal(404, '用户不存在');
    return success(c, { user_profile: publicProfile(user) });
  });

  routes.delete('/users/:id', (c) => {
    const { id } = signedIn(c);
    if (c.req.param('id') !== String(id)) throw new Refusal(403, '没有权限执行此操作');
    users.remove(id);
    return c.json({ code: 0, message: '账户已注销' });
  });

  return routes;
}
