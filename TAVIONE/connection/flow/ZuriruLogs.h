#pragma once

/// The extension's start log and its running log as one text, which is written to the application's log too.
QString readZuriruLogs();
