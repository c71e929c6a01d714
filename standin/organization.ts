/**
 * A stand-in for the organization's server, with an organization made from a seed.
 * It answers every call under `/zadader/servlet/`.
 */
import { randomUUID } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';

import { allowOrigins, readCall, type Call } from './http.ts';

export interface OrganizationOptions {
  readonly seed?: number;
}

export interface Organization {
  handle(request: IncomingMessage, response: ServerResponse): Promise<void>;
}

const USERS = ['tech', 'manager', 'vendor', 'ondemand'].map((name, index) => ({
  id: 501 + index,
  login: `${name}@example.com`,
  password: 'demo',
}));

export function createOrganization(_options: OrganizationOptions = {}): Organization {
  const sessions = new Map<string, number>();

  function login({ parameters, host, protocol }: Call): unknown {
    const user = USERS.find(
      ({ login, password }) =>
        login === parameters.get('j_username') && password === parameters.get('j_password'),
    );
    if (!user) return { success: false, message: ['Invalid username or password.'] };
    const token = randomUUID();
    sessions.set(token, user.id);
    return {
      success: true,
      userId: user.id,
      name: user.login,
      endpoint: host,
      protocol,
      QTOK: token,
    };
  }

  function answer(call: Call): unknown {
    if (call.servlet === 'login') return login(call);
    if (!sessions.has(call.token)) return { success: false, message: ['Please log in again.'] };
    return { success: true, listSize: 0, data: [] };
  }

  return {
    async handle(request, response) {
      allowOrigins(request, response);
      if (request.method === 'OPTIONS') {
        response.writeHead(204).end();
        return;
      }
      const reply = answer(await readCall(request));
      response.writeHead(200, { 'Content-Type': 'application/json; charset=utf-8' });
      response.end(JSON.stringify(reply));
    },
  };
}
